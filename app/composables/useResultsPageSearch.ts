import { ref, watch, type Ref } from 'vue'
import { showToast } from '../shell/overlays'
import type { PagedList } from './usePagedList'

type Results = Pick<PagedList<{ id: string | number }>, 'isLoading' | 'isKnown' | 'errorMessage' | 'items' | 'refresh'>

/** Lets the user start a new search on a page of search results. A toast says whether there are results. */
export function useResultsPageSearch(
  /** The keyword of the current results. The list must load again when it changes. */
  currentKeyword: Ref<string>,
  getResults: () => Results,
  noResultsText: string,
) {
  const searchKeyword = ref(currentKeyword.value)
  let shouldShowToast = false

  function performNewSearch() {
    const keyword = searchKeyword.value.trim()
    if (!keyword) return showToast({ title: '请输入搜索关键词' })
    shouldShowToast = true
    if (keyword === currentKeyword.value) void getResults().refresh()
    else currentKeyword.value = keyword
  }
  function showToastAfterSearch(isLoading: boolean) {
    const { isKnown, errorMessage, items } = getResults()
    if (isLoading || !shouldShowToast || !isKnown.value || errorMessage.value) return
    shouldShowToast = false
    if (items.value.length) showToast({ title: '搜索完成', icon: 'success', duration: 1000 })
    else showToast({ title: noResultsText, duration: 1500 })
  }
  watch(() => getResults().isLoading.value, showToastAfterSearch)
  return { searchKeyword, performNewSearch }
}
