import { NOTICE } from '../../app/data/general/codes'
import { NOTIFY_MESSAGE } from '../../app/services/endpoints/users'
import { FRIEND, XIAOLIN } from './accounts'
import { type Area, Input, ok, pageOf } from '../core/area'
import { defineTable, type Store } from '../core/store'

interface Notice {
  id: number
  userId: number
  templateType: number
  templateTitle: string
  templateContent: string
  /** The page of the app that it is about, as in push messages. */
  page?: string
  /** The user whose deed or device it is about. The notice goes when that user's account does. */
  by?: number
  /** What kind of deed, as its text names it, or which alarm of which device. */
  deed?: string
  createTime: number
  readStatus: boolean
}

const HOUR = 3_600_000

const NOTICES = defineTable<Notice>(
  'notices',
  () => [
    {
      id: 1,
      userId: XIAOLIN,
      templateType: NOTICE.ACTIVITY,
      templateTitle: '新手养护周',
      templateContent: '连续七天完成喂食和换水记录，看看小家伙们有什么变化。',
      createTime: Date.now() - 50 * HOUR,
      readStatus: true,
    },
    {
      id: 2,
      userId: XIAOLIN,
      templateType: NOTICE.SYSTEM,
      templateTitle: '欢迎来到Tessivo',
      templateContent: '从添加一个空间开始：鱼缸、饲养箱、笼舍或阳台，都可以在这里照看。',
      createTime: Date.now() - 2 * HOUR,
      readStatus: false,
    },
    {
      id: 3,
      userId: XIAOLIN,
      templateType: NOTICE.SYSTEM,
      templateTitle: '周周接受了空间分享',
      templateContent: '现在周周也能看到「客厅鱼缸」，并操作您分享的设备。',
      by: FRIEND,
      createTime: Date.now() - 1.5 * HOUR,
      readStatus: false,
    },
    {
      id: 4,
      userId: XIAOLIN,
      templateType: NOTICE.SYSTEM,
      templateTitle: '阳台补光灯已离线',
      templateContent: '请检查设备电源和家里的无线网络。',
      deed: '1974410672290816001 device_offline',
      createTime: Date.now() - 0.7 * HOUR,
      readStatus: false,
    },
  ],
  // A scene whose device is gone may write one each minute.
  { keep: 1000, keepBy: 'userId' },
)

/**
 * Tells a user something; it stands in the notice centre, and a tap on it opens `page`. Of what another user does about
 * the same page (`by`) only the latest of its kind stands there unread: nobody can fill a stranger's list, and no like
 * hides a comment. The same holds for a device that gives the same alarm again and again.
 */
export function notify(
  store: Store,
  userId: number,
  title: string,
  content: string,
  page?: string,
  { by, deed }: Pick<Notice, 'by' | 'deed'> = {},
) {
  const all = store.open(NOTICES)
  const isReplaced = (one: Notice) =>
    (by ?? deed) !== undefined && one.by === by && one.deed === deed && one.page === page && !one.readStatus
  for (const { id } of all.where('userId', userId).filter(isReplaced)) all.remove(id)
  all.add({
    userId,
    templateType: NOTICE.SYSTEM,
    templateTitle: title,
    templateContent: content,
    page,
    by,
    deed,
    createTime: Date.now(),
    readStatus: false,
  })
}

/** The first words of something written, without its formatting. */
export function beginningOf(content: string) {
  const words = [...content.replace(/<[^<>]*>/g, ' ').trim()]
  return words.slice(0, 20).join('') + (words.length > 20 ? '…' : '')
}

/**
 * Tells a user what another has done in the community: `deed` and `what` make a sentence, of which the app makes the
 * title. Nobody hears of their own deeds, nor twice of the same.
 */
export function notifyOfDeed(
  store: Store,
  userId: number,
  by: { id: number; nickname: string },
  deed: string,
  what: string,
  page: string,
) {
  const content = `「${by.nickname}」${deed}${what}`
  if (
    userId === by.id ||
    store
      .open(NOTICES)
      .where('userId', userId)
      .some((one) => one.templateContent === content && one.page === page)
  )
    return
  notify(store, userId, 'sender', content, page, { by: by.id, deed })
}

export const notices: Area = ({ api, store }) => {
  const all = store.open(NOTICES)
  const unreadOf = (userId: number) => all.where('userId', userId).filter((notice) => !notice.readStatus)

  api.get(NOTIFY_MESSAGE.GET_UNREAD_COUNT, ({ user }) => ok(unreadOf(user.id).length))

  api.get(NOTIFY_MESSAGE.GET_UNREAD_COUNT_BY_GROUP, ({ user, input }) =>
    ok(unreadOf(user.id).filter((notice) => input.takes('type', notice.templateType)).length),
  )

  api.get(NOTIFY_MESSAGE.MY_PAGE, ({ user, input }) => {
    const mine = all.where('userId', user.id).filter((notice) => input.takes('type', notice.templateType))
    return ok({ ...pageOf(mine.reverse(), input), now: Date.now() })
  })

  api.put(NOTIFY_MESSAGE.UPDATE_READ, ({ user, body }) => {
    const ids = new Input({ ids: body }).texts('ids')
    for (const notice of unreadOf(user.id))
      if (ids.includes(String(notice.id))) all.update(notice.id, { readStatus: true })
    return ok(true)
  })

  api.put(NOTIFY_MESSAGE.UPDATE_ALL_READ, ({ user }) => {
    for (const notice of unreadOf(user.id)) all.update(notice.id, { readStatus: true })
    return ok(true)
  })
}
