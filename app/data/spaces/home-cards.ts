import { globalDataStore } from '../../services/counters'
import type { ResponseCache } from '../../services/response-cache'
import { createListeners } from '../../shell/listeners'
import { storage } from '../../shell/storage'
import type { SpaceRecord } from './space'

const CACHE_KEY = 'index_spaceList_cache'

/** Returns the spaces that the home tab has cached, or undefined if there are none yet. */
function loadHomeCards(): SpaceRecord[] | undefined {
  const cards = storage.get<SpaceRecord[]>(CACHE_KEY)
  return Array.isArray(cards) ? cards : undefined
}

const saveHomeCards = (cards: SpaceRecord[]): boolean => storage.trySet(CACHE_KEY, cards)

/**
 * Creates a cache that `usePagedList()` can use for a list of spaces. It contains the spaces that the home tab showed
 * last. A list that shows only some of these spaces passes `isIncluded`. Such a list never saves its spaces in the
 * cache, because they would replace all others.
 */
export const createHomeCardCache = (isIncluded?: (space: SpaceRecord) => boolean) =>
  ({
    getCachedData() {
      const rows = loadHomeCards()?.filter(isIncluded ?? Boolean)
      return rows && { rows, total: rows.length }
    },
    setCachedData: ({ rows }: { rows: SpaceRecord[] }) => !isIncluded && saveHomeCards(rows),
  }) as ResponseCache

export const findHomeCard = (spaceId: number | string) =>
  loadHomeCards()?.find((card) => String(card?.id) === String(spaceId))

interface SpaceChange {
  id: SpaceRecord['id']
  /** Null if the space has been removed. */
  changes: Partial<SpaceRecord> | null
}
const changeListeners = createListeners<SpaceChange>('data/home-cards')
/**
 * Adds a listener that runs when the user changes or removes a space on any page. Returns a function that removes the
 * listener.
 */
export const onSpaceChange = changeListeners.add

/**
 * Updates a space in the cache of the home tab and in all open lists, or removes it from them if `changes` is null.
 */
export function updateSpaceInLists(spaceId: number | string, changes: Partial<SpaceRecord> | null): void {
  const cards = loadHomeCards() ?? []
  const index = cards.findIndex((card) => String(card?.id) === String(spaceId))
  if (index >= 0) {
    cards.splice(index, 1, ...(changes ? [{ ...cards[index], ...changes }] : []))
    saveHomeCards(cards)
  }
  if (!changes)
    globalDataStore.updateData({ spaceTotalCount: Math.max(0, globalDataStore.getData().spaceTotalCount - 1) })
  changeListeners.notify({ id: Number(spaceId), changes })
}
