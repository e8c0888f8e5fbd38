import { computed, ref } from 'vue'

/** Filters a list by a keyword. The component `ListSearch` shows the search field. */
export function useListSearch() {
  const isOpen = ref(false)
  const keyword = ref('')
  const normalizedKeyword = computed(() => keyword.value.trim().toLowerCase())

  return {
    isOpen,
    keyword,
    isSearching: computed(() => !!normalizedKeyword.value),
    /** Whether one of the texts contains the keyword. */
    matchesKeyword: (...texts: (string | undefined)[]) =>
      texts.some((text = '') => text.toLowerCase().includes(normalizedKeyword.value)),
    /** Opens or closes the search field, and clears the keyword. */
    toggleSearchField(shouldOpen = !isOpen.value) {
      isOpen.value = shouldOpen
      keyword.value = ''
    },
  }
}
export type ListSearchState = ReturnType<typeof useListSearch>
