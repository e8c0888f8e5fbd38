import { globalDataStore } from '../../services/counters'
import type { ResponseCache } from '../../services/response-cache'
import { createListeners } from '../../shell/listeners'
import { storage } from '../../shell/storage'
import type { SpaceRecord } from './space'

const CACHE = 'index_spaceList_cache'

/** The user's spaces as the home tab last heard of them; none before it has. */
function getHomeCards(): SpaceRecord[] | undefined {
  const cards = storage.get<SpaceRecord[]>(CACHE)
  return Array.isArray(cards) ? cards : undefined
}

const keepHomeCards = (cards: SpaceRecord[]): boolean => storage.trySet(CACHE, cards)

/** The same for `usePagedList`. A list that shows only those that fit adds nothing to them. */
export const copyOfHomeCards = (fits?: (space: SpaceRecord) => boolean) =>
  ({
    get() {
      const rows = getHomeCards()?.filter(fits ?? Boolean)
      return rows && { rows, total: rows.length }
    },
    set: ({ rows }: { rows: SpaceRecord[] }) => !fits && keepHomeCards(rows),
  }) as ResponseCache

export const homeCardOf = (id: number | string) => getHomeCards()?.find((card) => String(card?.id) === String(id))

interface SpaceChange {
  id: SpaceRecord['id']
  /** Null: the space is gone. */
  changes: Partial<SpaceRecord> | null
}
const listeners = createListeners<SpaceChange>('data/home-cards')
/** Tells every list of spaces what the user has changed on any page, until the returned function is called. */
export const onSpaceChange = listeners.add

/** What the user has changed on one page stands at once wherever the space is seen. */
export function changeHomeCard(id: number | string, changes: Partial<SpaceRecord> | null): void {
  const cards = getHomeCards() ?? []
  const place = cards.findIndex((card) => String(card?.id) === String(id))
  if (place >= 0) {
    cards.splice(place, 1, ...(changes ? [{ ...cards[place], ...changes }] : []))
    keepHomeCards(cards)
  }
  if (!changes)
    globalDataStore.updateData({ spaceTotalCount: Math.max(0, globalDataStore.getData().spaceTotalCount - 1) })
  listeners.notify({ id: Number(id), changes })
}
