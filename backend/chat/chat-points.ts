import { defineTable, type Store } from '../core/store'

interface PointsRecord {
  /** The id of this record. It is the same as `userId`, because each user has only one record. */
  id: number
  userId: number
  points: number
  /** The day of the last change, as returned by `toDateString()`. */
  filledOn: string
}

const POINTS = defineTable<PointsRecord>('chat-points')

/** Number of points that every user has at least at the start of a day. */
const DAILY_POINTS = 100

const getToday = () => new Date().toDateString()

/**
 * Manages the points with which users pay for answers. An answer costs one point. At the start of each day, users with
 * fewer than `DAILY_POINTS` are raised to that number.
 */
export function createChatPoints(store: Store) {
  const pointsTable = store.open(POINTS)

  const points = {
    getPoints(userId: number) {
      const record = pointsTable.get(userId)
      if (record?.filledOn === getToday()) return record.points
      return Math.max(record?.points ?? 0, DAILY_POINTS)
    },
    setPoints(userId: number, points: number) {
      pointsTable.add({ id: userId, userId, points: Math.max(0, points), filledOn: getToday() })
    },
    subtractPoints: (userId: number, price: number) => points.setPoints(userId, points.getPoints(userId) - price),
  }
  return points
}
