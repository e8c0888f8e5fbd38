import { ACCOUNTS } from './accounts'
import type { Store } from '../core/store'
import { defineTries, triesOf } from '../core/tries'

/** How often a user gave a number that nobody has: trying many would tell whose numbers are registered. */
const UNKNOWN_NUMBERS = defineTries('unknownNumbers')

/** Finds people by their mobile numbers, for as long as who asks seems to know them. */
export function phoneBookOf(store: Store) {
  const accounts = store.open(ACCOUNTS)
  const unknownNumbers = triesOf(store, UNKNOWN_NUMBERS)
  /** The number that each user asked for last and nobody has. */
  const last = new Map<number, string>()
  return {
    isClosedTo: (userId: number) => unknownNumbers.areUsedUp(userId),
    find(userId: number, mobile: string) {
      const [account] = accounts.where('mobile', mobile)
      if (account) return account
      // Pages ask with each digit of a foreign number, and again when they come back.
      if (!mobile.startsWith(last.get(userId) ?? ' ')) unknownNumbers.count(userId)
      last.set(userId, mobile)
      return undefined
    },
  }
}
