import type { Id } from './store'

/** Counts what each user does in a short period, so that nobody has to wait for one who does too much. */
export function countFor(period: number) {
  let counts = new Map<Id, number>()
  let since = 0
  return (userId: Id, amount = 1) => {
    if (Math.abs(Date.now() - since) > period) [counts, since] = [new Map(), Date.now()]
    const count = (counts.get(userId) ?? 0) + amount
    counts.set(userId, count)
    return count
  }
}
