import { nextTick, shallowRef, watch } from 'vue'
import { useSpaces } from '../../composables/useSpaces'
import { useAutoRetry } from '../../composables/useAutoRefresh'
import { createHomeCardCache } from '../../data/spaces/home-cards'
import { isFavorite, type SpaceRecord } from '../../data/spaces/space'
import { globalDataStore } from '../../services/counters'
import { $staticUrl } from '../../services/environment'
import { cacheImage } from '../../services/image-cache'
import { isLoggedIn } from '../../services/session'

/**
 * Returns a number for sorting. Favourites come before other spaces. Within both groups, spaces with readings come
 * first.
 */
const getSpaceSortRank = (space: SpaceRecord) => (isFavorite(space) ? 0 : 2) + (space.topicProp?.length ? 0 : 1)
const sortSpaces = (spaces: SpaceRecord[]) => [...spaces].sort((a, b) => getSpaceSortRank(a) - getSpaceSortRank(b))

/** Loads the user's spaces for the home tab. Until the backend replies, the cached ones are shown. */
export function useSpaceCards() {
  const spaces = useSpaces({ pageSize: 100, cache: createHomeCardCache() })
  const spaceList = shallowRef<SpaceRecord[]>([])

  async function showSpaces(loadedSpaces: SpaceRecord[]) {
    const cards = sortSpaces(loadedSpaces)
    // Does nothing if no card has changed, so that the cards are not drawn again.
    if (JSON.stringify(cards) === JSON.stringify(spaceList.value)) return
    spaceList.value = cards
    // Lets the visible pictures load first.
    await nextTick()
    for (const { spaceImag, defaultSpaceImg, spaceCartoonImag } of cards) {
      for (const picture of [spaceImag, defaultSpaceImg, spaceCartoonImag]) cacheImage($staticUrl(picture))
    }
  }
  watch(spaces.items, showSpaces, { flush: 'sync' })

  // The total also changes when another user stops sharing a space, because `useSpaces` checks that regularly.
  watch(spaces.total, (total) => spaces.isKnown.value && globalDataStore.updateData({ spaceTotalCount: total }))

  async function loadSpaceList() {
    if (!isLoggedIn()) return spaces.clear()
    if (await spaces.refresh()) globalDataStore.updateData({ spaceTotalCount: spaces.total.value })
  }
  useAutoRetry(() => ({ ...spaces, refresh: loadSpaceList }))

  return {
    spaceList,
    spaceLoading: spaces.isLoading,
    isSpaceListKnown: spaces.isKnown,
    spaceLoadError: spaces.errorMessage,
    loadSpaceList,
    clearSpaces: spaces.clear,
  }
}
