import { ref, watch, type Ref } from 'vue'
import { showToast } from '../shell/overlays'
import type { PagedList } from './usePagedList'

type Results = Pick<PagedList<{ id: string | number }>, 'isLoading' | 'isKnown' | 'trouble' | 'items' | 'refresh'>

/** Looks for another word on a page of results, and says what came of it. */
export function useNewSearch(
  /** The word that the list answers; the list starts over with another one. */
  searched: Ref<string>,
  results: () => Results,
  noneFound: string,
) {
  const searchKeyword = ref(searched.value)
  let isAwaited = false

  function performNewSearch() {
    const word = searchKeyword.value.trim()
    if (!word) return showToast({ title: '请输入搜索关键词' })
    isAwaited = true
    if (word === searched.value) void results().refresh()
    else searched.value = word
  }
  watch(
    () => results().isLoading.value,
    (isLoading) => {
      const { isKnown, trouble, items } = results()
      if (isLoading || !isAwaited || !isKnown.value || trouble.value) return
      isAwaited = false
      if (items.value.length) showToast({ title: '搜索完成', icon: 'success', duration: 1000 })
      else showToast({ title: noneFound, duration: 1500 })
    },
  )
  return { searchKeyword, performNewSearch }
}
