import { nextTick, shallowRef, toRaw } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import { getHomeCards, keepHomeCards } from '../../data/home-cards'
import { isFavorite, listSpaces, type SpaceRecord } from '../../data/space'
import { $staticUrl } from '../../services/environment'
import { globalDataStore } from '../../services/counters'
import { cacheImage } from '../../services/image-cache'
import { isLoggedIn } from '../../services/session'
import { log } from '../../shell/log'

/** Favourites first, and among equals those with devices. */
const rank = (space: SpaceRecord) => (isFavorite(space) ? 0 : 2) + (space.topicProp?.length ? 0 : 1)
const inOrder = (spaces: SpaceRecord[]) => [...spaces].sort((a, b) => rank(a) - rank(b))

/** The user's spaces: at once as last seen, then as the backend tells them. */
export function useSpaceCards() {
  const spaceList = shallowRef<SpaceRecord[]>([])
  const answer = usePagedList<SpaceRecord>(listSpaces, { pageSize: 100 })

  /** What has not changed is not drawn anew. */
  const isShown = (spaces: SpaceRecord[]) => JSON.stringify(spaces) === JSON.stringify(spaceList.value)

  /** Other pages may have changed them. */
  function showCached() {
    const cached = getHomeCards()
    if (cached && !isShown(cached)) spaceList.value = cached
  }

  async function show(spaces: SpaceRecord[]) {
    if (isShown(spaces)) return
    spaceList.value = spaces
    keepHomeCards(spaces)
    // The pictures on the screen load first.
    await nextTick()
    for (const { spaceImag, defaultSpaceImg, spaceCartoonImag } of spaces) {
      for (const picture of [spaceImag, defaultSpaceImg, spaceCartoonImag]) cacheImage($staticUrl(picture))
    }
  }

  async function loadSpaceList() {
    if (!isLoggedIn()) return clearSpaces()
    showCached()
    try {
      if (!(await answer.reload())) return
      globalDataStore.updateData({ spaceTotalCount: answer.total.value })
      await show(inOrder(toRaw(answer.items.value)))
    } catch (failure) {
      log('warn', 'pages/home', '加载空间失败:', failure)
    }
  }

  function clearSpaces() {
    answer.clear()
    spaceList.value = []
  }

  return {
    spaceList,
    spaceLoading: answer.isLoading,
    spaceLoadError: answer.hasFailed,
    loadSpaceList,
    clearSpaces,
  }
}
