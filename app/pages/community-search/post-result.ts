import { getPictureUrls } from '../../data/community/post-pictures'
import type { Id } from '../../data/community/person'
import type { PostRecord } from '../../data/community/post'
import { toPlainText } from '../../data/community/rich-content'
import { parseTime, type Time } from '../../data/general/time-labels'

/** A post as the results of a search show it. */
export interface PostResultCard {
  id: Id
  title: string
  description: string
  images: string[]
  avatar: string
  author: string
  /** The writer's id; samples have none. */
  authorId?: Id
  likes: number
  isLiked?: boolean
  comments: number
  shares: number
  /** 1 idea, 2 article; of a sample the word of its channel. */
  type?: number | string
  createTime: Time
}

export const UNTITLED = '无标题'

function authorOf({ creatorUser, creatorName, creator }: PostRecord): string {
  return creatorUser?.username || creatorName || (creator ? `用户${creator}` : '匿名用户')
}

export function cardOf(post: PostRecord): PostResultCard {
  const title = toPlainText(post.title || UNTITLED)
  return {
    id: post.id,
    title,
    description: toPlainText(post.content ?? '') || title,
    images: getPictureUrls(post.media),
    avatar: post.creatorUser?.headerUrl || '',
    author: authorOf(post),
    authorId: post.creator,
    likes: post.likeCount || 0,
    isLiked: post.likedStatus === 1,
    comments: post.commentCount || 0,
    shares: 0,
    type: post.type,
    createTime: post.createTime ?? Date.now(),
  }
}

const timeOf = ({ createTime }: { createTime?: Time }) => parseTime(createTime)?.getTime() ?? 0

/** Those of the same time stay in their order. */
export const newestFirst = <Written extends { createTime?: Time }>(list: Written[]): Written[] =>
  list.toSorted((a, b) => timeOf(b) - timeOf(a))

const CHANNELS: Record<string, string> = {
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
/** The number of a kind that is newer than this app tells nobody anything. */
export const channelOf = (type: number | string = ''): string => CHANNELS[type] ?? (Number(type) ? '' : String(type))
