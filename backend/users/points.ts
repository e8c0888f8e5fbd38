import type { PointRecord, SignInSummary } from '../../app/data/users/points'
import { POINT_RECORD, SIGN_IN } from '../../app/services/endpoints/users'
import { XIAOLIN } from './accounts'
import { type RouteModule, NOT_POSSIBLE, ok, paginate, refuse } from '../core/routes'
import { defineTable, type Store } from '../core/store'

/** Points that a user has earned or spent. */
interface PointsChange extends PointRecord {
  userId: number
  /** True for the reward of the daily check-in. */
  isSignIn?: boolean
}

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** Points for the daily check-in. */
const DAILY_REWARD = 10
/** Additional points for every seventh day in a row. */
const WEEKLY_REWARD = 20

/** All points that users have earned or spent, oldest first. A user's balance is the sum of their entries. */
const POINTS_CHANGES = defineTable<PointsChange>('point-records', createSampleChanges)

const getMidnight = (time = Date.now()) => new Date(time).setHours(0, 0, 0, 0)
/** Subtracts only half a day from midnight, because a day has 23 or 25 hours when the clocks change. */
const getPreviousDay = (day: number) => getMidnight(day - DAY / 2)

/**
 * Creates the points of the sample user: check-ins on 42 days, of which the last six are in a row until yesterday, and
 * other points that were earned and spent.
 */
function createSampleChanges(): PointsChange[] {
  const signIns = Array.from({ length: 42 }, (_, index) => {
    const daysAgo = 42 - index + (index < 36 ? 3 : 0)
    return { daysAgo, title: '每日签到', description: '', point: DAILY_REWARD, isSignIn: true }
  })
  const otherChanges = [
    { daysAgo: 60, title: '新用户礼包', description: '欢迎来到Tessivo', point: 200 },
    { daysAgo: 58, title: '完善个人资料', description: '', point: 50 },
    { daysAgo: 51, title: '首次购物', description: '智能喂食器', point: 100 },
    { daysAgo: 40, title: '购物奖励', description: '水草补光灯', point: 460 },
    { daysAgo: 30, title: '兑换商品', description: '逗猫毛线球', point: -200 },
    { daysAgo: 21, title: '发布动态', description: '', point: 20 },
    { daysAgo: 12, title: '购物奖励', description: '主缸管家', point: 530 },
    { daysAgo: 4, title: '兑换商品', description: '冻干零食罐', point: -300 },
  ]
  return [...signIns, ...otherChanges]
    .map(({ daysAgo, ...change }, index) => ({
      ...change,
      userId: XIAOLIN,
      createTime: getMidnight() - daysAgo * DAY + (8 * 60 + ((index * 37) % 600)) * MINUTE,
    }))
    .sort((a, b) => a.createTime - b.createTime)
    .map((change, index) => ({ ...change, id: index + 1 }))
}

/** Returns the balance of a user, and functions to read and change their points. */
export function getUserPoints(store: Store, userId: number) {
  const changes = store.open(POINTS_CHANGES)
  const userChanges = changes.where('userId', userId)

  return {
    balance: userChanges.reduce((sum, { point }) => sum + point, 0),

    getCheckInSummary(): SignInSummary {
      const days = new Set(
        userChanges.filter(({ isSignIn }) => isSignIn).map(({ createTime }) => getMidnight(createTime)),
      )
      const today = getMidnight()
      const todaySignIn = days.has(today)
      let continuousDay = 0
      for (let day = todaySignIn ? today : getPreviousDay(today); days.has(day); day = getPreviousDay(day))
        continuousDay++
      return { todaySignIn, continuousDay, totalDay: days.size }
    },

    addPointsChange(change: Pick<PointsChange, 'title' | 'description' | 'point' | 'isSignIn'>) {
      changes.add({ ...change, userId, createTime: Date.now() })
    },
  }
}

/** Routes for points and for the daily check-in. */
export const points: RouteModule = ({ api, store }) => {
  const table = store.open(POINTS_CHANGES)

  api.get(SIGN_IN.GET_SUMMARY, ({ user }) => ok(getUserPoints(store, user.id).getCheckInSummary()))

  api.post(SIGN_IN.CREATE, ({ user }) => {
    const userPoints = getUserPoints(store, user.id)
    const { todaySignIn, continuousDay } = userPoints.getCheckInSummary()
    if (todaySignIn) refuse(NOT_POSSIBLE, '今天已经签到过了')
    const isWeekFull = (continuousDay + 1) % 7 === 0
    const point = DAILY_REWARD + (isWeekFull ? WEEKLY_REWARD : 0)
    userPoints.addPointsChange({
      title: '每日签到',
      description: isWeekFull ? '连续签到满一周' : '',
      point,
      isSignIn: true,
    })
    return ok({ point })
  })

  api.get(POINT_RECORD.PAGE, ({ user, input }) => {
    const userChanges = table.where('userId', user.id)
    const found = userChanges.filter(({ point }) => input.matchesFilter('addStatus', point > 0)).reverse()
    return ok(paginate(found, input))
  })
}
