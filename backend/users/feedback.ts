import type { FeedbackRecord, NewFeedback } from '../../app/data/users/feedback'
import { OPINION_FEEDBACK } from '../../app/services/endpoints/users'
import { XIAOLIN } from './accounts'
import { type RouteModule, NOT_POSSIBLE, ok, paginate, refuse, GONE } from '../core/routes'
import { defineTable } from '../core/store'
import { enforceWritingLimit } from './writing-limit'

const WAITING = 0
const IN_PROGRESS = 1
const SOLVED = 2
const CLOSED = 3

interface Feedback extends Omit<NewFeedback, 'satisfaction' | 'version'> {
  id: number
  userId: number
  createTime: number
  status: number
  reply: string
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const buildPhotoUrl = (name: string) => `/static/sample/photo/${name}.jpg`

const FEEDBACK = defineTable<Feedback>('feedback', () => [
  {
    id: 1,
    userId: XIAOLIN,
    sceneType: '5',
    problemDesc: '希望成长记录可以按年份折叠，养得久了以后翻到最早的照片要滑很久。',
    imageUrls: '[]',
    videoUrls: '[]',
    createTime: Date.now() - 61 * 24 * HOUR,
    status: CLOSED,
    reply: '谢谢您的建议，已经记入后续版本的计划。',
  },
  {
    id: 2,
    userId: XIAOLIN,
    sceneType: '1',
    problemDesc: '昨晚给鱼缸换水以后，主缸管家一直显示离线。重启了设备和路由器都没有恢复，希望能像以前一样自动连上。',
    issueContext: '关联设备: 主缸管家',
    imageUrls: JSON.stringify([buildPhotoUrl('fish-in-the-morning'), buildPhotoUrl('fish-and-shrimp')]),
    videoUrls: '[]',
    createTime: Date.now() - 9 * 24 * HOUR,
    status: SOLVED,
    reply: '换水时水位传感器会暂停工作。请确认水位超过最低线，然后长按设备按键三秒重新联网；我们已看到设备恢复在线。',
  },
  {
    id: 3,
    userId: XIAOLIN,
    sceneType: '2',
    problemDesc: '把可乐从一个空间移到另一个空间以后，原来的空间封面上还能看到它。',
    imageUrls: JSON.stringify([buildPhotoUrl('dog-in-the-park')]),
    videoUrls: '[]',
    createTime: Date.now() - 20 * HOUR,
    status: IN_PROGRESS,
    reply: '',
  },
])

/** Simulates the staff: they start to work on feedback after one minute and reply after three. */
function getCurrentStatus(feedback: Feedback): Pick<Feedback, 'status' | 'reply'> {
  const { status, reply, createTime } = feedback
  const age = Date.now() - createTime
  if (status !== WAITING || age < MINUTE) return { status, reply }
  if (age < 3 * MINUTE) return { status: IN_PROGRESS, reply }
  return { status: SOLVED, reply: '您好，您反馈的问题我们已经处理。如果还会出现，请再告诉我们一次，感谢您的耐心。' }
}

/** Routes for feedback that users send to the makers of the app. */
export const feedback: RouteModule = ({ api, store }) => {
  const table = store.open(FEEDBACK)

  const toFeedbackRecord = (entry: Feedback): FeedbackRecord => {
    const { id, sceneType, problemDesc, issueContext, imageUrls, videoUrls, createTime } = entry
    return { id, sceneType, problemDesc, issueContext, imageUrls, videoUrls, createTime, ...getCurrentStatus(entry) }
  }

  api.post(OPINION_FEEDBACK.CREATE, ({ user, input }) => {
    const fields = {
      sceneType: input.text('sceneType') || refuse(NOT_POSSIBLE, '请选择问题类型'),
      problemDesc: input.text('problemDesc') || refuse(NOT_POSSIBLE, '请填写问题描述'),
      issueContext: input.text('issueContext'),
      deviceId: input.text('deviceId'),
      name: input.text('name'),
      phone: input.text('phone'),
      wechatNo: input.text('wechatNo'),
      imageUrls: input.text('imageUrls'),
      videoUrls: input.text('videoUrls'),
    }
    enforceWritingLimit(store, user.id, Object.values(fields).join(''))
    return ok(table.add({ ...fields, userId: user.id, createTime: Date.now(), status: WAITING, reply: '' }).id)
  })

  api.get(OPINION_FEEDBACK.PAGE, ({ user, input }) => {
    const { list, total } = paginate(table.where('userId', user.id).reverse(), input)
    return ok({ list: list.map(toFeedbackRecord), total })
  })

  api.get(OPINION_FEEDBACK.GET, ({ user, input }) => {
    const found = table.get(input.text('id'))
    return ok(found?.userId === user.id ? toFeedbackRecord(found) : refuse(GONE, '没有找到这条反馈'))
  })
}
