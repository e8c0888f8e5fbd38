import { computed, ref, watch } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import { useDebounced } from '../../composables/useDebounced'
import { isBreedMatch } from '../../data/pets/breed'
import { getPetVarietyPage } from '../../data/pets/pet'
import { trackEventAsync } from '../../services/tracker'

/** Searches all breeds by a part of their name. */
export function useBreedSearch() {
  const isSearching = ref(false)
  const keyword = ref('')
  const searchText = computed(() => keyword.value.trim())
  const debouncedText = useDebounced(searchText, 250)

  const foundBreeds = usePagedList(
    async (page) =>
      debouncedText.value ? getPetVarietyPage({ ...page, name: debouncedText.value }) : { code: 0, data: [] },
    { pageSize: 100, getFilters: () => debouncedText.value },
  )
  /**
   * The found breeds that match the current text. The user may have typed more letters since the last request, so some
   * breeds no longer match.
   */
  const matchingBreeds = computed(() =>
    foundBreeds.items.value.filter((breed) => isBreedMatch(searchText.value, breed)),
  )

  function trackBreedSearch() {
    if (searchText.value && isSearching.value) trackEventAsync('搜索宠物图鉴', { keyword: searchText.value })
  }
  watch(keyword, trackBreedSearch)

  return {
    isSearching,
    keyword,
    foundBreeds,
    /** Whether the entered text has been searched. Before that, `foundBreeds` is empty. */
    hasSearched: computed(() => !!searchText.value && !!debouncedText.value),
    matchingBreeds,
    /** Shows the search results instead of the categories. */
    startSearch: () => void (isSearching.value = true),
    /** Shows the categories again if no text is entered. */
    endSearchIfTextIsEmpty: () => void (isSearching.value = !!searchText.value),
    /** Clears the text and shows the categories again. */
    endSearch() {
      keyword.value = ''
      isSearching.value = false
    },
  }
}
