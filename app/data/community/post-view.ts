import { hasSucceeded, type ApiResponse } from '../../services/reply'
import type { Time } from '../general/time-labels'
import { picturesOf } from './media'
import type { Id } from './person'
import { getPost, type PostDetail, type PostRecord } from './post'
import { countFavourites, getFavouriteStatus } from './reaction'

/** A post as the pages show it on which it is read. */
export interface PostView {
  id: Id
  /** A value of `POST_TYPE`; samples have none. */
  type?: number
  authorId: Id
  author: string
  avatar: string
  title: string
  content: string
  pictures: string[]
  cover: string
  time: Time
  place: string
  tags: string[]
  views: number
  likes: number
  comments: number
  favourites: number
  isLiked: boolean
  isFavourite: boolean
  /** Not every installation tells it with the post. */
  isFollowed?: boolean
}

const isOne = (status: unknown) => status === 1 || status === true

function viewOf(detail: PostDetail, asked: Id): PostView {
  const { post, user } = detail
  const followStatus = detail.followStatus ?? post.followStatus
  return {
    id: post.id || asked,
    type: post.type,
    authorId: user?.id || post.creator || post.authorId || post.createBy || 0,
    author: user?.username || post.authorName || post.createName || '',
    avatar: user?.headerUrl || post.authorAvatar || '',
    title: post.title || '',
    content: post.content || '',
    pictures: picturesOf(post.media),
    cover: post.coverImage || '',
    time: post.createTime,
    place: post.address || '',
    tags: Array.isArray(post.tags) ? post.tags : [],
    views: post.viewCount || 0,
    likes: detail.likeCount || 0,
    comments: post.commentCount || 0,
    favourites: detail.collectedCount ?? post.collectCount ?? 0,
    isLiked: isOne(detail.likeStatus),
    isFavourite: isOne(detail.collectedStatus),
    isFollowed: followStatus === undefined ? undefined : isOne(followStatus),
  }
}

/** The post with the reader's marks on it. What is known of favourites counts more than what the post says itself. */
export async function loadPost(id: Id): Promise<ApiResponse<PostView>> {
  const unlessFailed = <Data>(call: Promise<ApiResponse<Data>>) =>
    call.then(
      ({ data }) => data,
      () => undefined,
    )
  const [reply, status, count] = await Promise.all([
    getPost(id),
    unlessFailed(getFavouriteStatus(id)),
    unlessFailed(countFavourites(id)),
  ])
  if (!hasSucceeded(reply) || !reply.data) return { ...reply, data: undefined }
  const data = reply.data
  const view = viewOf('post' in data ? data : { post: data as PostRecord }, id)
  return {
    ...reply,
    data: {
      ...view,
      favourites: count ?? view.favourites,
      isFavourite: status === undefined ? view.isFavourite : isOne(status),
    },
  }
}
