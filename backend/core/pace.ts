import type { Id } from './store'

/** Counts for a short while what each user does. Nobody else shall have to wait for one who does very much at once. */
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
