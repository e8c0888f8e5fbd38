import { storage } from '../shell/storage'
import type { SpaceRecord } from './space'

const CACHE = 'index_spaceList_cache'

/** The user's spaces as the home tab last showed them; none before it has. */
export function getHomeCards(): SpaceRecord[] | undefined {
  const cards = storage.get<SpaceRecord[]>(CACHE)
  return Array.isArray(cards) ? cards : undefined
}

export const keepHomeCards = (cards: SpaceRecord[]): boolean => storage.trySet(CACHE, cards)

/** What the user has changed on another page stands at once wherever the space is seen next; null: it is gone. */
export function changeHomeCard(id: number | string, changes: Partial<SpaceRecord> | null): void {
  const cards = getHomeCards() ?? []
  const place = cards.findIndex((card) => String(card?.id) === String(id))
  if (place < 0) return
  cards.splice(place, 1, ...(changes ? [{ ...cards[place], ...changes }] : []))
  keepHomeCards(cards)
}
