import { NOT_POSSIBLE, refuse } from '../core/area'
import type { Store } from '../core/store'
import { defineTries, triesOf } from '../core/tries'

/** More than anybody writes in a day; so much can't fill the memory, nor a stranger's notices. */
const MOST_TEXTS = 300
/** So many characters more count as one more text. */
const LONG = 4000

const WRITTEN = defineTries('written')

/** To be called for whatever a user writes for others or for the makers of the app. Refuses it when it is too much. */
export function countWriting(store: Store, userId: number, text: string) {
  const written = triesOf(store, WRITTEN, MOST_TEXTS)
  if (written.areUsedUp(userId)) refuse(NOT_POSSIBLE, '今天写得太多了，请明天再来')
  written.count(userId, 1 + Math.floor(text.length / LONG))
}
