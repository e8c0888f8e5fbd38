import type { ActivityParticipant, ActivityRecord } from '../../app/data/community/activity'
import { ACTIVITY_STATUS } from '../../app/data/general/codes'
import type { UserInfo } from '../../app/data/users/user'
import { COMMUNITY } from '../../app/services/endpoints/community'
import { ACCOUNTS } from '../users/accounts'
import { FRIEND, PERSON, XIAOLIN } from '../users/sample-users'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, paginate, refuse, isSameId, GONE } from '../core/routes'
import { defineTable, type Id } from '../core/store'
import { findSignedInUser } from './writings'

interface Activity extends Omit<ActivityRecord, 'currentParticipants' | 'hasRegistered'> {
  startTime: number
  endTime: number
  maxParticipants: number
  /** Number of participants who have registered with the organiser instead of in the app. */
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

/** Returns the time at an hour of a day, a number of days from now. */
const getTimeFromToday = (days: number, hour: number) => new Date().setHours(0, 0, 0, 0) + days * DAY + hour * HOUR

const SWAP_RULES = `带一盆养得好的，换一盆没养过的。每人最多三盆，请写上名字和浇水习惯；虫害植物请先留在家里。

14:00 签到，把花盆放上长桌
14:30 认识一下大家的植物
15:00 开始交换
16:30 分株小课堂

现场有换盆土和热茶，小朋友可以领一颗向日葵种子。`

/** Creates the sample activities. `joined` contains the ids of sample users who take part. */
const createSampleActivities: () => (Activity & { joined: number[] })[] = () => [
  {
    id: 301,
    title: '阳台植物交换会',
    description: '带上你多出来的那一盆，换一盆没养过的回家。现场有老师教怎么给多肉分株，也可以只带着问题来。',
    content: SWAP_RULES,
    contactInfo: '植物社值班小组，活动当天 13:30 起在南门等候',
    organizer: '慢慢长大植物社',
    coverImage: '/static/sample/activity/plant-swap.jpg',
    location: '滨江公园 南门草坪',
    startTime: getTimeFromToday(6, 14),
    endTime: getTimeFromToday(6, 17),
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
    startTime: getTimeFromToday(0, 0.5),
    endTime: getTimeFromToday(0, 23.5),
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
    startTime: getTimeFromToday(-20, 10),
    endTime: getTimeFromToday(-20, 16),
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
    startTime: getTimeFromToday(-33, 20),
    endTime: getTimeFromToday(-33, 21),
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
    startTime: getTimeFromToday(9, 9),
    endTime: getTimeFromToday(9, 12),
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
    startTime: getTimeFromToday(3, 19),
    endTime: getTimeFromToday(3, 21),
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
    startTime: getTimeFromToday(30, 9),
    endTime: getTimeFromToday(60, 18),
    maxParticipants: 0,
    status: OPEN,
    others: 0,
    joined: [],
  },
]

const createActivities = (): Activity[] => createSampleActivities().map(({ joined: _, ...activity }) => activity)

const ACTIVITIES = defineTable<Activity>('activities', createActivities, {
  // The first version saved sample activities with fewer fields.
  upgradeSavedRecord: ({ participants: _, ...saved }: Activity & { participants?: unknown }) => ({
    ...createActivities().find(({ id }) => id === saved.id),
    ...saved,
  }),
})

const createRegistration = (
  userId: number,
  activityId: number,
  contactInfo: string,
  createTime: number,
): Registration => ({
  id: `${activityId} ${userId}`,
  activityId,
  userId,
  contactInfo,
  createTime,
})

const REGISTRATIONS = defineTable<Registration>('activity-registrations', () =>
  createSampleActivities().flatMap(({ id, startTime, joined }) =>
    joined.map((userId, index) =>
      createRegistration(userId, id, '', Math.min(startTime, Date.now()) - (index + 2) * 7 * HOUR),
    ),
  ),
)

const PET_NAMES = [
  '豆包',
  '年糕',
  '芝麻',
  '团子',
  '可乐',
  '布丁',
  '毛豆',
  '奶盖',
  '橘子',
  '馒头',
  '花卷',
  '糯米',
  '土豆',
]
const NAME_ENDINGS = ['妈妈', '爸爸', '家的', '的铲屎官', '和我']
const PORTRAITS = [
  'man',
  'woman',
  'girl',
  'boy',
  'old-man',
  'old-woman',
  'woman-curly-hair',
  'woman-red-hair',
  'man-beard',
]

/** Creates a participant who has registered with the organiser. */
const createExternalParticipant = (activity: Activity, index: number): ActivityParticipant => ({
  id: `${activity.id}-${index + 1}`,
  userName: PET_NAMES[index % PET_NAMES.length]! + NAME_ENDINGS[index % NAME_ENDINGS.length]!,
  userAvatar: `/static/sample/person/${PORTRAITS[index % PORTRAITS.length]}.png`,
  registrationTime: Math.min(activity.startTime, Date.now()) - 3 * DAY - index * 47 * 60_000,
})

/** Routes for community activities, such as meetings. */
export const activities: RouteModule = ({ api, store }) => {
  const table = store.open(ACTIVITIES)
  const registrations = store.open(REGISTRATIONS)
  const accounts = store.open(ACCOUNTS)

  const findRegistration = (userId: Id | undefined, activityId: Id) => registrations.get(`${activityId} ${userId}`)
  const countParticipants = ({ id, others }: Activity) => registrations.where('activityId', id).length + others

  function getActivityStatus({ status = OPEN, startTime, endTime }: Activity) {
    if (status === DRAFT || status === CANCELLED) return status
    if (Date.now() > endTime) return OVER
    return Date.now() >= startTime ? RUNNING : OPEN
  }

  const toActivityRecord = ({ others, ...activity }: Activity, reader?: UserInfo): ActivityRecord => ({
    ...activity,
    status: getActivityStatus({ ...activity, others }),
    currentParticipants: countParticipants({ ...activity, others }),
    hasRegistered: !!findRegistration(reader?.id, activity.id),
  })

  function requireActivity(id: Id) {
    const activity = table.get(id)
    return activity && activity.status !== DRAFT ? activity : refuse(GONE, '活动不存在或已被删除')
  }

  /** Refuses if the activity is cancelled or over, because its participants can't change any more. */
  function requireOpenActivity(id: Id) {
    const activity = requireActivity(id)
    const status = getActivityStatus(activity)
    if (status === CANCELLED) refuse(NOT_POSSIBLE, '活动已取消')
    if (status === OVER) refuse(NOT_POSSIBLE, '活动已结束')
    return activity
  }

  api.get(COMMUNITY.ACTIVITY_MY_ACTIVITIES, ({ user }) => {
    const ownActivities = registrations
      .where('userId', user.id)
      .flatMap(({ activityId }) => table.get(activityId) ?? [])
    return ok(
      ownActivities.sort((a, b) => b.startTime - a.startTime).map((activity) => toActivityRecord(activity, user)),
    )
  })

  api.get(COMMUNITY.ACTIVITY_GET, publicRoute, (request) =>
    ok(toActivityRecord(requireActivity(request.input.text('id')), findSignedInUser(request))),
  )

  api.get(COMMUNITY.ACTIVITY_CHECK_REGISTRATION, publicRoute, (request) =>
    ok(!!findRegistration(findSignedInUser(request)?.id, request.input.text('activityId'))),
  )

  api.get(COMMUNITY.ACTIVITY_PARTICIPANT_PAGE, publicRoute, (request) => {
    const reader = findSignedInUser(request)
    const activity = requireActivity(request.input.text('id'))
    const members = registrations.where('activityId', activity.id).sort((a, b) => b.createTime - a.createTime)
    const rows = members.map(({ id, userId, contactInfo, createTime }): ActivityParticipant => ({
      id,
      userId,
      userName: accounts.get(userId)?.nickname,
      userAvatar: accounts.get(userId)?.avatar,
      registrationTime: createTime,
      // Only the organiser and the participant may see this.
      ...(isSameId(userId, reader?.id) && { contactInfo }),
    }))
    const visitors = Array.from({ length: activity.others }, (_, index) => createExternalParticipant(activity, index))
    return ok(paginate([...rows, ...visitors], request.input))
  })

  api.post(COMMUNITY.ACTIVITY_REGISTER, ({ user, input }) => {
    const activity = requireOpenActivity(input.text('activityId'))
    if (findRegistration(user.id, activity.id)) refuse(NOT_POSSIBLE, '您已报名该活动')
    if (countParticipants(activity) >= activity.maxParticipants) refuse(NOT_POSSIBLE, '活动已满员')
    registrations.add(createRegistration(user.id, activity.id, input.text('contactInfo').slice(0, 100), Date.now()))
    return ok(true)
  })

  api.post(COMMUNITY.ACTIVITY_UNREGISTER, ({ user, input }) => {
    const activity = requireOpenActivity(input.text('activityId'))
    if (!findRegistration(user.id, activity.id)) refuse(NOT_POSSIBLE, '您还没有报名该活动')
    registrations.remove(`${activity.id} ${user.id}`)
    return ok(true)
  })
}
