import { defineTable, type Store } from '../core/store'

interface Purse {
  /** The user's. */
  id: number
  userId: number
  points: number
  /** The day on which it was last filled up. */
  filledOn: string
}

const PURSES = defineTable<Purse>('chat-points')

/** So many answers a day are there for everybody. */
const DAILY_POINTS = 100

const today = () => new Date().toDateString()

/** What answers cost: one point each. Every day there are enough again; what is left over stays. */
export function chatPointsOf(store: Store) {
  const purses = store.open(PURSES)

  const points = {
    of(userId: number) {
      const purse = purses.get(userId)
      if (purse?.filledOn === today()) return purse.points
      return Math.max(purse?.points ?? 0, DAILY_POINTS)
    },
    set(userId: number, points: number) {
      purses.add({ id: userId, userId, points: Math.max(0, points), filledOn: today() })
    },
    take: (userId: number, price: number) => points.set(userId, points.of(userId) - price),
  }
  return points
}
