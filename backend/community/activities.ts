import type { ActivityParticipant, ActivityRecord } from '../../app/data/community/activity'
import { ACTIVITY_STATUS } from '../../app/data/general/codes'
import type { UserInfo } from '../../app/data/users/user'
import { COMMUNITY } from '../../app/services/endpoints/community'
import { ACCOUNTS } from '../users/accounts'
import { FRIEND, PERSON, XIAOLIN } from '../users/sample-people'
import { type Area, NOT_POSSIBLE, ok, open, pageOf, refuse, sameId, GONE } from '../core/area'
import { defineTable, type Id } from '../core/store'
import { readerOf } from './writings'

interface Activity extends Omit<ActivityRecord, 'currentParticipants' | 'hasRegistered'> {
  startTime: number
  endTime: number
  maxParticipants: number
  /** So many more signed up at the organiser's own desk. */
  others: number
}

interface Registration {
  id: string
  activityId: number
  userId: number
  contactInfo: string
  createTime: number
}

const { DRAFT, OPEN, RUNNING, OVER, CANCELLED } = ACTIVITY_STATUS

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** A time of the day so many days from now. */
const on = (days: number, hour: number) => new Date().setHours(0, 0, 0, 0) + days * DAY + hour * HOUR

const SWAP_RULES = `带一盆养得好的，换一盆没养过的。每人最多三盆，请写上名字和浇水习惯；虫害植物请先留在家里。

14:00 签到，把花盆放上长桌
14:30 认识一下大家的植物
15:00 开始交换
16:30 分株小课堂

现场有换盆土和热茶，小朋友可以领一颗向日葵种子。`

/** With their sample participants. */
const SAMPLES: () => (Activity & { joined: number[] })[] = () => [
  {
    id: 301,
    title: '阳台植物交换会',
    description: '带上你多出来的那一盆，换一盆没养过的回家。现场有老师教怎么给多肉分株，也可以只带着问题来。',
    content: SWAP_RULES,
    contactInfo: '植物社值班小组，活动当天 13:30 起在南门等候',
    organizer: '慢慢长大植物社',
    coverImage: '/static/sample/activity/plant-swap.jpg',
    location: '滨江公园 南门草坪',
    startTime: on(6, 14),
    endTime: on(6, 17),
    maxParticipants: 40,
    status: OPEN,
    isRecommended: true,
    others: 24,
    joined: [XIAOLIN, FRIEND],
  },
  {
    id: 302,
    title: '水草造景体验日',
    description: '全天开放。从选石头到种前景草，看一缸水草从无到有。',
    organizer: '青苔造景工作室',
    coverImage: '/static/sample/activity/aquarium-evening.jpg',
    location: '青苔造景工作室',
    startTime: on(0, 0.5),
    endTime: on(0, 23.5),
    maxParticipants: 20,
    status: OPEN,
    others: 17,
    joined: [XIAOLIN],
  },
  {
    id: 303,
    title: '流浪猫狗领养日',
    description: '二十多只毛孩子在找家。不领养也欢迎来陪它们玩一会儿。',
    organizer: '春风里救助站',
    coverImage: '/static/sample/activity/adoption-day.jpg',
    location: '春风里广场',
    startTime: on(-20, 10),
    endTime: on(-20, 16),
    maxParticipants: 200,
    status: OPEN,
    isRecommended: true,
    others: 135,
    joined: [XIAOLIN],
  },
  {
    id: 304,
    title: '爬宠新手问答',
    description: '因场地原因取消，报名的朋友会优先收到下一期通知。',
    organizer: '周医生看异宠',
    location: '线上',
    startTime: on(-33, 20),
    endTime: on(-33, 21),
    maxParticipants: 100,
    status: CANCELLED,
    others: 41,
    joined: [XIAOLIN],
  },
  {
    id: 305,
    title: '春日萌宠运动会',
    description: '慢跑、接球、原地打滚，三个项目都有奖品。最后一个名额！',
    content: '九点检录，十点开赛。请带好牵引绳和疫苗本，热身不足的选手可以直接参加“原地打滚”。',
    contactInfo: '',
    organizer: '春风里广场',
    coverImage: '/static/sample/activity/adoption-day.jpg',
    location: '春风里广场 东侧草地',
    startTime: on(9, 9),
    endTime: on(9, 12),
    maxParticipants: 200,
    status: OPEN,
    isRecommended: true,
    others: 196,
    joined: [FRIEND, PERSON.小满, PERSON.汤圆],
  },
  {
    id: 306,
    title: '夜观两栖动物',
    description: '八个人，一位老师，一条小溪。已经满员，有人退出会空出名额。',
    organizer: '周医生看异宠',
    location: '云栖竹径 入口',
    startTime: on(3, 19),
    endTime: on(3, 21),
    maxParticipants: 8,
    status: OPEN,
    others: 5,
    joined: [FRIEND, PERSON.汤圆, PERSON.青苔],
  },
  {
    id: 307,
    title: '社区植物角志愿者',
    description: '名额还没有定，先看看都要做些什么。',
    organizer: '慢慢长大植物社',
    location: '各小区',
    startTime: on(30, 9),
    endTime: on(60, 18),
    maxParticipants: 0,
    status: OPEN,
    others: 0,
    joined: [],
  },
]

const ACTIVITIES = defineTable<Activity>('activities', () => SAMPLES().map(({ joined: _, ...activity }) => activity), {
  // The first version knew less of its sample activities.
  upgrade: ({ participants: _, ...saved }: Activity & { participants?: unknown }) => ({
    ...SAMPLES().find(({ id }) => id === saved.id),
    ...saved,
  }),
})

const registration = (userId: number, activityId: number, contactInfo: string, createTime: number): Registration => ({
  id: `${activityId} ${userId}`,
  activityId,
  userId,
  contactInfo,
  createTime,
})

const REGISTRATIONS = defineTable<Registration>('activity-registrations', () =>
  SAMPLES().flatMap(({ id, startTime, joined }) =>
    joined.map((userId, index) =>
      registration(userId, id, '', Math.min(startTime, Date.now()) - (index + 2) * 7 * HOUR),
    ),
  ),
)

const PETS = ['豆包', '年糕', '芝麻', '团子', '可乐', '布丁', '毛豆', '奶盖', '橘子', '馒头', '花卷', '糯米', '土豆']
const KIN = ['妈妈', '爸爸', '家的', '的铲屎官', '和我']
const FACES = ['man', 'woman', 'girl', 'boy', 'old-man', 'old-woman', 'woman-curly-hair', 'woman-red-hair', 'man-beard']

/** Somebody who signed up at the organiser's desk. */
const visitor = (activity: Activity, index: number): ActivityParticipant => ({
  id: `${activity.id}-${index + 1}`,
  userName: PETS[index % PETS.length]! + KIN[index % KIN.length]!,
  userAvatar: `/static/sample/person/${FACES[index % FACES.length]}.png`,
  registrationTime: Math.min(activity.startTime, Date.now()) - 3 * DAY - index * 47 * 60_000,
})

/** Meetings of the community. */
export const activities: Area = ({ api, store }) => {
  const all = store.open(ACTIVITIES)
  const registrations = store.open(REGISTRATIONS)
  const accounts = store.open(ACCOUNTS)

  const joinedBy = (userId: Id | undefined, id: Id) => registrations.get(`${id} ${userId}`)
  const countOf = ({ id, others }: Activity) => registrations.where('activityId', id).length + others

  function statusOf({ status = OPEN, startTime, endTime }: Activity) {
    if (status === DRAFT || status === CANCELLED) return status
    if (Date.now() > endTime) return OVER
    return Date.now() >= startTime ? RUNNING : OPEN
  }

  const recordOf = ({ others, ...activity }: Activity, reader?: UserInfo): ActivityRecord => ({
    ...activity,
    status: statusOf({ ...activity, others }),
    currentParticipants: countOf({ ...activity, others }),
    hasRegistered: !!joinedBy(reader?.id, activity.id),
  })

  function find(id: Id) {
    const activity = all.get(id)
    return activity && activity.status !== DRAFT ? activity : refuse(GONE, '活动不存在或已被删除')
  }

  /** The activity, while its list of participants may still change. */
  function findOpen(id: Id) {
    const activity = find(id)
    const status = statusOf(activity)
    if (status === CANCELLED) refuse(NOT_POSSIBLE, '活动已取消')
    if (status === OVER) refuse(NOT_POSSIBLE, '活动已结束')
    return activity
  }

  api.get(COMMUNITY.ACTIVITY_MY_ACTIVITIES, ({ user }) => {
    const mine = registrations.where('userId', user.id).flatMap(({ activityId }) => all.get(activityId) ?? [])
    return ok(mine.sort((a, b) => b.startTime - a.startTime).map((activity) => recordOf(activity, user)))
  })

  api.get(COMMUNITY.ACTIVITY_GET, open, (request) => ok(recordOf(find(request.input.text('id')), readerOf(request))))

  api.get(COMMUNITY.ACTIVITY_CHECK_REGISTRATION, open, (request) =>
    ok(!!joinedBy(readerOf(request)?.id, request.input.text('activityId'))),
  )

  api.get(COMMUNITY.ACTIVITY_PARTICIPANT_PAGE, open, (request) => {
    const reader = readerOf(request)
    const activity = find(request.input.text('id'))
    const members = registrations.where('activityId', activity.id).sort((a, b) => b.createTime - a.createTime)
    const rows = members.map(({ id, userId, contactInfo, createTime }): ActivityParticipant => ({
      id,
      userId,
      userName: accounts.get(userId)?.nickname,
      userAvatar: accounts.get(userId)?.avatar,
      registrationTime: createTime,
      // For the organiser and the user alone.
      ...(sameId(userId, reader?.id) && { contactInfo }),
    }))
    const visitors = Array.from({ length: activity.others }, (_, index) => visitor(activity, index))
    return ok(pageOf([...rows, ...visitors], request.input))
  })

  api.post(COMMUNITY.ACTIVITY_REGISTER, ({ user, input }) => {
    const activity = findOpen(input.text('activityId'))
    if (joinedBy(user.id, activity.id)) refuse(NOT_POSSIBLE, '您已报名该活动')
    if (countOf(activity) >= activity.maxParticipants) refuse(NOT_POSSIBLE, '活动已满员')
    registrations.add(registration(user.id, activity.id, input.text('contactInfo').slice(0, 100), Date.now()))
    return ok(true)
  })

  api.post(COMMUNITY.ACTIVITY_UNREGISTER, ({ user, input }) => {
    const activity = findOpen(input.text('activityId'))
    if (!joinedBy(user.id, activity.id)) refuse(NOT_POSSIBLE, '您还没有报名该活动')
    registrations.remove(`${activity.id} ${user.id}`)
    return ok(true)
  })
}
