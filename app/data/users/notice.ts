import { NOTIFY_MESSAGE } from '../../services/endpoints/users'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { NOTICE } from '../general/codes'
import type { DictItem } from '../general/dictionary'
import { formatTimeAgo, isThisYear, type Time } from '../general/time-labels'

/** A notice as the backend returns it. */
export interface NoticeRecord {
  id: number
  /** A value of `NOTICE`. */
  templateType: number
  templateTitle?: string
  templateContent?: string
  /** The path of the page that the notice is about. */
  page?: string
  /** Only set for an alarm of a device: the id of the device and the id of the event, separated by a space. */
  deed?: string
  createTime: Time
  readStatus: boolean
}

/** A notice in the form that is shown. */
export interface NotifyMessageItem {
  id: number
  type: 'alarm' | 'follow' | 'like' | 'system' | 'activity'
  title: string
  content: string
  time: string
  readStatus: boolean
  page?: string
}

/** A type of notice, from the backend's dictionary. It is shown as a tab. */
export interface NotifyTab extends DictItem {
  icon: string
  /** A colour or a gradient. */
  bgColor: string
}

function getNoticeType({ templateType, templateTitle = '', templateContent = '', deed = '' }: NoticeRecord) {
  if (/^\d+ \w+$/.test(deed)) return 'alarm'
  const text = `${templateContent} ${templateTitle}`
  if (text.includes('关注')) return 'follow'
  if (text.includes('赞')) return 'like'
  return templateType === NOTICE.ACTIVITY ? 'activity' : 'system'
}

/** Titles for notices about other users, such as a new follower. The backend sends them with the title "sender". */
const SENDER_TITLES: Partial<Record<NotifyMessageItem['type'], string>> = { follow: '新增关注', like: '收到点赞' }

/** Converts a notice from the backend into the form that is shown. */
export function toNotifyMessageItem(record: NoticeRecord): NotifyMessageItem {
  const { id, templateTitle, templateContent, createTime, readStatus, page } = record
  const type = getNoticeType(record)
  const pattern = isThisYear(createTime) ? 'MM-DD HH:mm' : 'YYYY-MM-DD HH:mm'
  return {
    id,
    type,
    title: templateTitle === 'sender' ? (SENDER_TITLES[type] ?? '互动通知') : templateTitle || '系统通知',
    content: templateContent ?? '',
    time: createTime ? formatTimeAgo(createTime, pattern) : '',
    readStatus,
    page,
  }
}

/**
 * Parses the display settings of a type of notice. They are JSON, or a text such as `bgColor: '#b8b8b8', icon: '…'`
 * with or without braces.
 */
export function safeParseCssClass(text: unknown): { bgColor?: string; icon?: string } {
  if (!text || text === 'null' || text === 'undefined') return {}
  if (typeof text !== 'string') return text
  try {
    return Object(JSON.parse(text))
  } catch {
    const pairs = text.split(',').map((part) => part.match(/\b(\w+)\s*:\s*['"]([^'"]*)['"]/))
    return Object.fromEntries(pairs.flatMap((pair) => (pair ? [[pair[1], pair[2]]] : [])))
  }
}

/** Adds the icon and the background to a type of notice. */
export function toNotifyTab(noticeType: DictItem): NotifyTab {
  const { bgColor = '#ff8741', icon = 'ri:notification-3-line' } = safeParseCssClass(noticeType.cssClass)
  const isNews = noticeType.label === '通知公告' || bgColor === '#b8b8b8'
  const isSystem = noticeType.label === '系统通知' || bgColor === '#ff8741'
  const gradient = isNews ? '#50B45A 0%, #84d890 100%' : isSystem ? '#ff9a56 0%, #ff6a00 100%' : ''
  return { ...noticeType, icon, bgColor: gradient ? `linear-gradient(135deg, ${gradient})` : bgColor }
}

export const countUnreadNoticesOfType = (type: string) =>
  request<number | null>({ url: NOTIFY_MESSAGE.GET_UNREAD_COUNT_BY_GROUP, data: { type } })

interface NoticePage extends PageResult<NoticeRecord> {
  /** The current time according to the backend's clock. */
  now?: number
}
export const listNotices = (query: PageQuery & { type: string }) =>
  request<NoticePage>({ url: NOTIFY_MESSAGE.MY_PAGE, data: query })

export const markNoticeRead = (id: number) => request({ url: NOTIFY_MESSAGE.UPDATE_READ, method: 'PUT', data: [id] })
export const markAllNoticesRead = () => request({ url: NOTIFY_MESSAGE.UPDATE_ALL_READ, method: 'PUT' })
