import { hasSucceeded, type ApiResponse } from '../../services/reply'
import type { Time } from '../general/time-labels'
import { getPictureUrls } from './post-pictures'
import type { Id } from './person'
import { getPost, type PostDetail, type PostRecord } from './post'
import { countFavourites, getFavouriteStatus } from './reaction'

/** A post with the data that its page shows. */
export interface PostView {
  id: Id
  /** A value of `POST_TYPE`. Missing in sample posts. */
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
  /** Whether the signed-in user follows the author. Undefined if the backend does not return it with the post. */
  isFollowed?: boolean
}

/** Whether a status from the backend means yes. It may be a number or a boolean. */
const isOneOrTrue = (status: unknown) => status === 1 || status === true

function toPostView(detail: PostDetail, requestedId: Id): PostView {
  const { post, user } = detail
  const followStatus = detail.followStatus ?? post.followStatus
  return {
    id: post.id || requestedId,
    type: post.type,
    authorId: user?.id || post.creator || post.authorId || post.createBy || 0,
    author: user?.username || post.authorName || post.createName || '',
    avatar: user?.headerUrl || post.authorAvatar || '',
    title: post.title || '',
    content: post.content || '',
    pictures: getPictureUrls(post.media),
    cover: post.coverImage || '',
    time: post.createTime,
    place: post.address || '',
    tags: Array.isArray(post.tags) ? post.tags : [],
    views: post.viewCount || 0,
    likes: detail.likeCount || 0,
    comments: post.commentCount || 0,
    favourites: detail.collectedCount ?? post.collectCount ?? 0,
    isLiked: isOneOrTrue(detail.likeStatus),
    isFavourite: isOneOrTrue(detail.collectedStatus),
    isFollowed: followStatus === undefined ? undefined : isOneOrTrue(followStatus),
  }
}

/**
 * Loads a post, and whether the signed-in user likes it. The favourites are requested separately. If those requests
 * fail, the values in the post itself are used.
 */
export async function loadPost(id: Id): Promise<ApiResponse<PostView>> {
  const getDataUnlessFailed = <Data>(pendingReply: Promise<ApiResponse<Data>>) =>
    pendingReply.then(
      ({ data }) => data,
      () => undefined,
    )
  const [reply, status, count] = await Promise.all([
    getPost(id),
    getDataUnlessFailed(getFavouriteStatus(id)),
    getDataUnlessFailed(countFavourites(id)),
  ])
  if (!hasSucceeded(reply) || !reply.data) return { ...reply, data: undefined }
  const data = reply.data
  const view = toPostView('post' in data ? data : { post: data as PostRecord }, id)
  return {
    ...reply,
    data: {
      ...view,
      favourites: count ?? view.favourites,
      isFavourite: status === undefined ? view.isFavourite : isOneOrTrue(status),
    },
  }
}
