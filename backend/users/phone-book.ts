import { ACCOUNTS } from './accounts'
import type { Store } from '../core/store'
import { defineDailyLimit, createDailyLimit } from '../core/daily-limit'

/**
 * How often each user has searched for an unknown mobile number today. There is a limit, because somebody could try
 * many numbers to find out which are registered.
 */
const UNKNOWN_NUMBERS = defineDailyLimit('unknownNumbers')

/** Finds users by their mobile numbers, until somebody has searched for too many unknown numbers. */
export function createPhoneBook(store: Store) {
  const accounts = store.open(ACCOUNTS)
  const unknownNumbers = createDailyLimit(store, UNKNOWN_NUMBERS)
  /** The last unknown number that each user has searched for. */
  const lastUnknownNumbers = new Map<number, string>()
  return {
    /** Whether a user has searched for too many unknown numbers today. */
    hasSearchedTooOften: (searcherId: number) => unknownNumbers.isLimitReached(searcherId),
    /** Finds a user by their mobile number. `searcherId` is the user who searches. */
    findAccountByMobile(searcherId: number, mobile: string) {
      const [account] = accounts.where('mobile', mobile)
      if (account) return account
      // Counts one number only once, because pages search again while the user types more digits, and when the page
      // opens again.
      if (!mobile.startsWith(lastUnknownNumbers.get(searcherId) ?? ' ')) unknownNumbers.addToCount(searcherId)
      lastUnknownNumbers.set(searcherId, mobile)
      return undefined
    },
  }
}
