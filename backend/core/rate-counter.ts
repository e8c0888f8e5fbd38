import type { Id } from './store'

/**
 * Returns a function that counts the actions of each user and returns their number in the current period. Use it to
 * slow down a user who sends too much, so that the others don't have to wait.
 */
export function createRateCounter(periodMs: number) {
  let counts = new Map<Id, number>()
  let periodStart = 0
  return (userId: Id, amount = 1) => {
    if (Math.abs(Date.now() - periodStart) > periodMs) [counts, periodStart] = [new Map(), Date.now()]
    const count = (counts.get(userId) ?? 0) + amount
    counts.set(userId, count)
    return count
  }
}
