import type { PointRecord, SignInSummary } from '../../app/data/users/points'
import { POINT_RECORD, SIGN_IN } from '../../app/services/endpoints/users'
import { XIAOLIN } from './accounts'
import { type Area, NOT_POSSIBLE, ok, pageOf, refuse } from '../core/area'
import { defineTable, type Store } from '../core/store'

interface Movement extends PointRecord {
  userId: number
  /** The daily reward for opening the app. */
  isSignIn?: boolean
}

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const DAILY_REWARD = 10
/** On top, for every seventh day in a row. */
const WEEKLY_REWARD = 20

/** Every change of every user's points, oldest first. A balance is the sum of its user's. */
const MOVEMENTS = defineTable<Movement>('point-records', sampleMovements)

const midnight = (time = Date.now()) => new Date(time).setHours(0, 0, 0, 0)
/** Days differ by an hour where clocks are changed. */
const dayBefore = (day: number) => midnight(day - DAY / 2)

/** 42 days signed in, the last six in a row and not yet today, and what was earned and spent between them. */
function sampleMovements(): Movement[] {
  const signIns = Array.from({ length: 42 }, (_, index) => {
    const daysAgo = 42 - index + (index < 36 ? 3 : 0)
    return { daysAgo, title: '每日签到', description: '', point: DAILY_REWARD, isSignIn: true }
  })
  const others = [
    { daysAgo: 60, title: '新用户礼包', description: '欢迎来到Tessivo', point: 200 },
    { daysAgo: 58, title: '完善个人资料', description: '', point: 50 },
    { daysAgo: 51, title: '首次购物', description: '智能喂食器', point: 100 },
    { daysAgo: 40, title: '购物奖励', description: '水草补光灯', point: 460 },
    { daysAgo: 30, title: '兑换商品', description: '逗猫毛线球', point: -200 },
    { daysAgo: 21, title: '发布动态', description: '', point: 20 },
    { daysAgo: 12, title: '购物奖励', description: '主缸管家', point: 530 },
    { daysAgo: 4, title: '兑换商品', description: '冻干零食罐', point: -300 },
  ]
  return [...signIns, ...others]
    .map(({ daysAgo, ...movement }, index) => ({
      ...movement,
      userId: XIAOLIN,
      createTime: midnight() - daysAgo * DAY + (8 * 60 + ((index * 37) % 600)) * MINUTE,
    }))
    .sort((a, b) => a.createTime - b.createTime)
    .map((movement, index) => ({ ...movement, id: index + 1 }))
}

export function pointsOf(store: Store, userId: number) {
  const movements = store.open(MOVEMENTS)
  const all = movements.where('userId', userId)

  return {
    balance: all.reduce((sum, { point }) => sum + point, 0),

    signIns(): SignInSummary {
      const days = new Set(all.filter(({ isSignIn }) => isSignIn).map(({ createTime }) => midnight(createTime)))
      const today = midnight()
      const todaySignIn = days.has(today)
      let continuousDay = 0
      for (let day = todaySignIn ? today : dayBefore(today); days.has(day); day = dayBefore(day)) continuousDay++
      return { todaySignIn, continuousDay, totalDay: days.size }
    },

    add(movement: Pick<Movement, 'title' | 'description' | 'point' | 'isSignIn'>) {
      movements.add({ ...movement, userId, createTime: Date.now() })
    },
  }
}

export const points: Area = ({ api, store }) => {
  const all = store.open(MOVEMENTS)

  api.get(SIGN_IN.GET_SUMMARY, ({ user }) => ok(pointsOf(store, user.id).signIns()))

  api.post(SIGN_IN.CREATE, ({ user }) => {
    const mine = pointsOf(store, user.id)
    const { todaySignIn, continuousDay } = mine.signIns()
    if (todaySignIn) refuse(NOT_POSSIBLE, '今天已经签到过了')
    const isWeekFull = (continuousDay + 1) % 7 === 0
    const point = DAILY_REWARD + (isWeekFull ? WEEKLY_REWARD : 0)
    mine.add({ title: '每日签到', description: isWeekFull ? '连续签到满一周' : '', point, isSignIn: true })
    return ok({ point })
  })

  api.get(POINT_RECORD.PAGE, ({ user, input }) => {
    const mine = all.where('userId', user.id)
    const wanted = mine.filter(({ point }) => input.takes('addStatus', point > 0)).reverse()
    return ok(pageOf(wanted, input))
  })
}
