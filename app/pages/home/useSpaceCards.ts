import { nextTick, shallowRef, toRaw } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import { isFavorite, listSpaces, type SpaceRecord } from '../../data/space'
import { $staticUrl } from '../../services/environment'
import { globalDataStore } from '../../services/counters'
import { cacheImage } from '../../services/image-cache'
import { isLoggedIn } from '../../services/session'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'

/** The space page looks here, too, for whether a space is shared. */
const CACHE = 'index_spaceList_cache'

/** Favourites first, and among equals those with devices. */
const rank = (space: SpaceRecord) => (isFavorite(space) ? 0 : 2) + (space.topicProp?.length ? 0 : 1)
const inOrder = (spaces: SpaceRecord[]) => [...spaces].sort((a, b) => rank(a) - rank(b))

/** The user's spaces: at once as last seen, then as the backend tells them. */
export function useSpaceCards() {
  const spaceList = shallowRef<SpaceRecord[]>([])
  const answer = usePagedList<SpaceRecord>(listSpaces, { pageSize: 100 })

  function showCached() {
    const cached = storage.get<SpaceRecord[]>(CACHE)
    if (Array.isArray(cached)) spaceList.value = cached
  }

  /** What has not changed is not drawn anew. */
  async function show(spaces: SpaceRecord[]) {
    if (JSON.stringify(spaces) === JSON.stringify(spaceList.value)) return
    spaceList.value = spaces
    storage.trySet(CACHE, spaces)
    // The pictures on the screen load first.
    await nextTick()
    for (const { spaceImag, defaultSpaceImg, spaceCartoonImag } of spaces) {
      for (const picture of [spaceImag, defaultSpaceImg, spaceCartoonImag]) cacheImage($staticUrl(picture))
    }
  }

  async function loadSpaceList() {
    if (!isLoggedIn()) return clearSpaces()
    if (!spaceList.value.length) showCached()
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
