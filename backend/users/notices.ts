import { NOTICE } from '../../app/data/general/codes'
import { NOTIFY_MESSAGE } from '../../app/services/endpoints/users'
import { FRIEND, XIAOLIN } from './accounts'
import { type RouteModule, Input, ok, paginate } from '../core/routes'
import { defineTable, type Store } from '../core/store'

/** A message from the system in the notice centre of a user. */
interface Notice {
  id: number
  userId: number
  templateType: number
  templateTitle: string
  templateContent: string
  /** Path of the app page that opens when the user taps the notice. */
  page?: string
  /**
   * Id of the user who caused the notice, or who owns the device. The notice is removed together with that user's
   * account.
   */
  by?: number
  /**
   * Says what the notice is about: what a user has done, such as a like, or the id of a device and its alarm. A new
   * notice replaces an unread one with the same value.
   */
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
  // A limit is needed. For example, a scene whose device was removed can fail, and add a notice, every minute.
  { maxRecords: 1000, limitPer: 'userId' },
)

/**
 * Adds a notice to the notice centre of a user.
 *
 * `page` is the app page that opens when the user taps the notice. If `by` or `deed` is given, the new notice replaces
 * an unread one with the same `by`, `deed` and `page`. Otherwise a user could fill another user's list, and a device
 * that repeats its alarm would add many notices.
 */
export function addNotice(
  store: Store,
  userId: number,
  title: string,
  content: string,
  page?: string,
  { by, deed }: Pick<Notice, 'by' | 'deed'> = {},
) {
  const table = store.open(NOTICES)
  const isReplacedByNewNotice = (notice: Notice) =>
    (by ?? deed) !== undefined && notice.by === by && notice.deed === deed && notice.page === page && !notice.readStatus
  for (const { id } of table.where('userId', userId).filter(isReplacedByNewNotice)) table.remove(id)
  table.add({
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

/** Returns the first 20 characters of a text, without HTML tags. */
export function getExcerpt(content: string) {
  const characters = [...content.replace(/<[^<>]*>/g, ' ').trim()]
  return characters.slice(0, 20).join('') + (characters.length > 20 ? '…' : '')
}

/**
 * Adds a notice about something that another user has done in the community, such as a comment. `action` and `object`
 * form the sentence after the name of that user. Does nothing if the users are the same, or if the notice already
 * exists.
 */
export function addCommunityNotice(
  store: Store,
  userId: number,
  by: { id: number; nickname: string },
  action: string,
  object: string,
  page: string,
) {
  const content = `「${by.nickname}」${action}${object}`
  if (
    userId === by.id ||
    store
      .open(NOTICES)
      .where('userId', userId)
      .some((notice) => notice.templateContent === content && notice.page === page)
  )
    return
  addNotice(store, userId, 'sender', content, page, { by: by.id, deed: action })
}

/** Routes of the notice centre. */
export const notices: RouteModule = ({ api, store }) => {
  const table = store.open(NOTICES)
  const getUnreadNotices = (userId: number) => table.where('userId', userId).filter((notice) => !notice.readStatus)

  api.get(NOTIFY_MESSAGE.GET_UNREAD_COUNT, ({ user }) => ok(getUnreadNotices(user.id).length))

  api.get(NOTIFY_MESSAGE.GET_UNREAD_COUNT_BY_GROUP, ({ user, input }) =>
    ok(getUnreadNotices(user.id).filter((notice) => input.matchesFilter('type', notice.templateType)).length),
  )

  api.get(NOTIFY_MESSAGE.MY_PAGE, ({ user, input }) => {
    const userNotices = table
      .where('userId', user.id)
      .filter((notice) => input.matchesFilter('type', notice.templateType))
    return ok({ ...paginate(userNotices.reverse(), input), now: Date.now() })
  })

  api.put(NOTIFY_MESSAGE.UPDATE_READ, ({ user, body }) => {
    const ids = new Input({ ids: body }).textList('ids')
    for (const notice of getUnreadNotices(user.id))
      if (ids.includes(String(notice.id))) table.update(notice.id, { readStatus: true })
    return ok(true)
  })

  api.put(NOTIFY_MESSAGE.UPDATE_ALL_READ, ({ user }) => {
    for (const notice of getUnreadNotices(user.id)) table.update(notice.id, { readStatus: true })
    return ok(true)
  })
}
