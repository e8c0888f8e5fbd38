import { defineTable, type Id, type Store } from './store'

interface DailyCount {
  id: Id
  count: number
  since: number
}

/** Defines the table for a daily limit. `saved: false` keeps the counts only in memory. */
export const defineDailyLimit = (name: string, { saved = true } = {}) =>
  defineTable<DailyCount>(name, undefined, { saved })

/**
 * Limits what a user or a phone can do in a day, such as entering wrong codes or uploading bytes.
 *
 * Before the first `await`, refuse the request if `isLimitReached(id)` is true, else call `addToCount(id, amount)`.
 * Otherwise many simultaneous requests could exceed the limit together. Only the last accepted request may exceed it,
 * so that a large request isn't refused while the count is still low.
 */
export function createDailyLimit(store: Store, definition: ReturnType<typeof defineDailyLimit>, max = 20) {
  const table = store.open(definition)
  // Counts start again at midnight, because users are told to come back tomorrow.
  const isFromEarlierDay = ({ since }: DailyCount) => new Date(since).toDateString() !== new Date().toDateString()
  const getTodaysCount = (id: Id) => {
    const entry = table.get(id)
    return entry && !isFromEarlierDay(entry) ? entry.count : 0
  }
  return {
    /** Whether a user or phone has reached the limit today. */
    isLimitReached: (id: Id) => getTodaysCount(id) >= max,
    /** Adds to today's count. A negative amount corrects a count that was too high. */
    addToCount(id: Id, amount = 1) {
      table.removeOldest(isFromEarlierDay)
      const count = Math.max(0, getTodaysCount(id) + amount)
      if (getTodaysCount(id)) table.update(id, { count })
      else table.add({ id, since: Date.now(), count })
    },
    resetCount: (id: Id) => void table.remove(id),
  }
}
