import type { ActivityRecord } from '../../app/data/community/activity'
import { COMMUNITY } from '../../app/services/endpoints/community'
import { FRIEND, XIAOLIN } from '../users/accounts'
import { type Area, ok } from '../core/area'
import { defineTable } from '../core/store'

interface Activity extends Omit<ActivityRecord, 'currentParticipants'> {
  /** Users who have signed up, and how many more came from elsewhere. */
  participants: number[]
  others: number
}

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** A time of the day so many days from now. */
const on = (days: number, hour: number) => new Date().setHours(0, 0, 0, 0) + days * DAY + hour * HOUR

export const ACTIVITIES = defineTable<Activity>('activities', () => [
  {
    id: 301,
    title: '阳台植物交换会',
    description: '带上你多出来的那一盆，换一盆没养过的回家。现场有老师教怎么给多肉分株，也可以只带着问题来。',
    coverImage: '/static/sample/activity/plant-swap.jpg',
    location: '滨江公园 南门草坪',
    startTime: on(6, 14),
    endTime: on(6, 17),
    maxParticipants: 40,
    status: 1,
    isRecommended: true,
    participants: [XIAOLIN, FRIEND],
    others: 24,
  },
  {
    id: 302,
    title: '水草造景体验日',
    description: '全天开放。从选石头到种前景草，看一缸水草从无到有。',
    coverImage: '/static/sample/activity/aquarium-evening.jpg',
    location: '青苔造景工作室',
    startTime: on(0, 0.5),
    endTime: on(0, 23.5),
    maxParticipants: 20,
    status: 2,
    participants: [XIAOLIN],
    others: 17,
  },
  {
    id: 303,
    title: '流浪猫狗领养日',
    description: '二十多只毛孩子在找家。不领养也欢迎来陪它们玩一会儿。',
    coverImage: '/static/sample/activity/adoption-day.jpg',
    location: '春风里广场',
    startTime: on(-20, 10),
    endTime: on(-20, 16),
    maxParticipants: 200,
    status: 3,
    isRecommended: true,
    participants: [XIAOLIN],
    others: 135,
  },
  {
    id: 304,
    title: '爬宠新手问答',
    description: '因场地原因取消，报名的朋友会优先收到下一期通知。',
    location: '线上',
    startTime: on(-33, 20),
    endTime: on(-33, 21),
    maxParticipants: 100,
    status: 4,
    participants: [XIAOLIN],
    others: 41,
  },
])

/** Meetings of the community. */
export const activities: Area = ({ api, store }) => {
  const all = store.open(ACTIVITIES)

  const recordOf = ({ participants, others, ...activity }: Activity): ActivityRecord => ({
    ...activity,
    currentParticipants: participants.length + others,
  })

  api.get(COMMUNITY.ACTIVITY_MY_ACTIVITIES, ({ user }) =>
    ok(all.filter(({ participants }) => participants.includes(user.id)).map(recordOf)),
  )
}
