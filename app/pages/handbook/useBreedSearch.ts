import { computed, ref, watch } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import { useDebounced } from '../../composables/useDebounced'
import { isBreedMatch } from '../../data/pets/breed'
import { getPetVarietyPage } from '../../data/pets/pet'
import { trackEventAsync } from '../../services/tracker'

/** Finds breeds of all kinds by a part of one of their names. */
export function useBreedSearch() {
  const isSearching = ref(false)
  const keyword = ref('')
  const word = computed(() => keyword.value.trim())
  const settled = useDebounced(word, 250)

  const found = usePagedList(
    async (page) => (settled.value ? getPetVarietyPage({ ...page, name: settled.value }) : { code: 0, data: [] }),
    { pageSize: 100, dependsOn: () => settled.value },
  )
  /** The letters typed since the last answer narrow it down already. */
  const shown = computed(() => found.items.value.filter((one) => isBreedMatch(word.value, one)))

  watch(keyword, () => {
    if (word.value && isSearching.value) trackEventAsync('搜索宠物图鉴', { keyword: word.value })
  })

  return {
    isSearching,
    keyword,
    found,
    /** A word has been asked for. */
    isAsked: computed(() => !!word.value && !!settled.value),
    shown,
    focus: () => void (isSearching.value = true),
    blur: () => void (isSearching.value = !!word.value),
    exit() {
      keyword.value = ''
      isSearching.value = false
    },
  }
}
