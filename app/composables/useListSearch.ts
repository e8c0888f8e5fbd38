import { computed, ref } from 'vue'

/** A word by which the user picks out some of what is listed; `ListSearch` takes it. */
export function useListSearch() {
  const isOpen = ref(false)
  const keyword = ref('')
  const wanted = computed(() => keyword.value.trim().toLowerCase())

  return {
    isOpen,
    keyword,
    isSearching: computed(() => !!wanted.value),
    /** Whether one of the texts holds the word. */
    finds: (...texts: (string | undefined)[]) => texts.some((text = '') => text.toLowerCase().includes(wanted.value)),
    toggle(open = !isOpen.value) {
      isOpen.value = open
      keyword.value = ''
    },
  }
}
export type ListSearch = ReturnType<typeof useListSearch>
