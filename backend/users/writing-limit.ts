import { NOT_POSSIBLE, refuse } from '../core/routes'
import type { Store } from '../core/store'
import { defineDailyLimit, createDailyLimit } from '../core/daily-limit'

/**
 * How many texts a user can write in a day. Nobody needs so many, and they can't fill the memory or another user's
 * notices.
 */
const MAX_TEXTS_PER_DAY = 300
/** After this many characters a text counts as one more text. */
const CHARACTERS_PER_TEXT = 4000

const WRITTEN = defineDailyLimit('written')

/**
 * Counts a text that a user writes for other users or for the makers of the app. Refuses the request if the user has
 * written too much today.
 */
export function enforceWritingLimit(store: Store, userId: number, text: string) {
  const written = createDailyLimit(store, WRITTEN, MAX_TEXTS_PER_DAY)
  if (written.isLimitReached(userId)) refuse(NOT_POSSIBLE, '今天写得太多了，请明天再来')
  written.addToCount(userId, 1 + Math.floor(text.length / CHARACTERS_PER_TEXT))
}
