import { getPictureUrls } from '../../data/community/post-pictures'
import type { Id } from '../../data/community/person'
import type { PostRecord } from '../../data/community/post'
import { toPlainText } from '../../data/community/rich-content'
import { parseTime, type Time } from '../../data/general/time-labels'

/** A post in the search results. */
export interface PostResultCard {
  id: Id
  title: string
  description: string
  images: string[]
  avatar: string
  author: string
  /** The id of the author. Samples have none. */
  authorId?: Id
  likes: number
  isLiked?: boolean
  comments: number
  shares: number
  /** 1 for an idea, 2 for an article. For a sample, the key of its channel. */
  type?: number | string
  createTime: Time
}

export const UNTITLED = '无标题'

function getAuthorName({ creatorUser, creatorName, creator }: PostRecord): string {
  return creatorUser?.username || creatorName || (creator ? `用户${creator}` : '匿名用户')
}

export function toPostResultCard(post: PostRecord): PostResultCard {
  const title = toPlainText(post.title || UNTITLED)
  return {
    id: post.id,
    title,
    description: toPlainText(post.content ?? '') || title,
    images: getPictureUrls(post.media),
    avatar: post.creatorUser?.headerUrl || '',
    author: getAuthorName(post),
    authorId: post.creator,
    likes: post.likeCount || 0,
    isLiked: post.likedStatus === 1,
    comments: post.commentCount || 0,
    shares: 0,
    type: post.type,
    createTime: post.createTime ?? Date.now(),
  }
}

const getTimestamp = ({ createTime }: { createTime?: Time }) => parseTime(createTime)?.getTime() ?? 0

/** Sorts posts or questions by time, the newest first. If the time is the same, their order doesn't change. */
export const sortNewestFirst = <Written extends { createTime?: Time }>(list: Written[]): Written[] =>
  list.toSorted((a, b) => getTimestamp(b) - getTimestamp(a))

const CHANNEL_NAMES: Record<string, string> = {
  1: '社区',
  2: '论坛',
  pet: '宠物',
  plant: '植物',
  knowledge: '知识',
  share: '分享',
  qa: '问答',
  health: '健康',
  training: '训练',
  care: '养护',
  succulent: '多肉',
  flower: '花卉',
  garden: '园艺',
  daily: '日常',
}
/**
 * Returns the name of a channel or of a type of posts. Returns "" for a number that this version of the app doesn't
 * know.
 */
export const getChannelName = (type: number | string = ''): string =>
  CHANNEL_NAMES[type] ?? (Number(type) ? '' : String(type))
