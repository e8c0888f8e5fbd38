import { nextTick, shallowRef, watch } from 'vue'
import { useSpaces } from '../../composables/useSpaces'
import { useAutoRetry } from '../../composables/useAutoRefresh'
import { createHomeCardCache } from '../../data/spaces/home-cards'
import { isFavorite, type SpaceRecord } from '../../data/spaces/space'
import { globalDataStore } from '../../services/counters'
import { $staticUrl } from '../../services/environment'
import { cacheImage } from '../../services/image-cache'
import { isLoggedIn } from '../../services/session'

/** Favourites first, and among equals those with devices. */
const rank = (space: SpaceRecord) => (isFavorite(space) ? 0 : 2) + (space.topicProp?.length ? 0 : 1)
const inOrder = (spaces: SpaceRecord[]) => [...spaces].sort((a, b) => rank(a) - rank(b))

/** The user's spaces: at once as last seen, then as the backend tells them. */
export function useSpaceCards() {
  const spaces = useSpaces({ pageSize: 100, cache: createHomeCardCache() })
  const spaceList = shallowRef<SpaceRecord[]>([])

  watch(
    spaces.items,
    async (now) => {
      const cards = inOrder(now)
      // What has not changed is not drawn anew.
      if (JSON.stringify(cards) === JSON.stringify(spaceList.value)) return
      spaceList.value = cards
      // The pictures on the screen load first.
      await nextTick()
      for (const { spaceImag, defaultSpaceImg, spaceCartoonImag } of cards) {
        for (const picture of [spaceImag, defaultSpaceImg, spaceCartoonImag]) cacheImage($staticUrl(picture))
      }
    },
    { flush: 'sync' },
  )

  // The list looks by itself whether a space is still shared with the user.
  watch(spaces.total, (total) => spaces.isKnown.value && globalDataStore.updateData({ spaceTotalCount: total }))

  async function loadSpaceList() {
    if (!isLoggedIn()) return spaces.clear()
    if (await spaces.refresh()) globalDataStore.updateData({ spaceTotalCount: spaces.total.value })
  }
  useAutoRetry(() => ({ ...spaces, refresh: loadSpaceList }))

  return {
    spaceList,
    spaceLoading: spaces.isLoading,
    hasSpaceAnswer: spaces.isKnown,
    spaceLoadError: spaces.errorMessage,
    loadSpaceList,
    clearSpaces: spaces.clear,
  }
}
