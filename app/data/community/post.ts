import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import type { ApiResponse, PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createResponseCache } from '../../services/response-cache'
import { storage } from '../../shell/storage'
import { ENTITY } from '../general/codes'
import { createOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'
import type { CommunityUser, Id } from './person'

/** Something that a user has written for the others. */
export interface PostRecord {
  id: number
  title?: string
  /** Plain text of an idea, HTML of an article. */
  content?: string
  /** Read it with `picturesOf`. */
  media?: string
  /** A value of `POST_TYPE`. */
  type?: number
  /** 1 community, 2 forum. */
  module?: number
  coverImage?: string
  images?: string[]
  likeCount?: number
  /** Of a search: 1 when the signed-in user likes it. */
  likedStatus?: number
  commentCount?: number
  viewCount?: number
  creator?: Id
  creatorUser?: Partial<CommunityUser>
  createTime?: Time
  address?: string
  tags?: string[]
  // Some installations tell these with the post itself.
  authorId?: Id
  createBy?: Id
  authorName?: string
  createName?: string
  authorAvatar?: string
  creatorName?: string
  followStatus?: number
  collectCount?: number
}

/** A post with all that its own page shows. Each status is 1 for yes. */
export interface PostDetail {
  post: PostRecord
  user?: CommunityUser
  likeCount?: number
  likeStatus?: number
  followStatus?: number
  collectedCount?: number
  collectedStatus?: number
}

/** Some installations answer with the post alone. */
export const getPost = (id: Id) => request<PostDetail | PostRecord>({ url: fillPath(COMMUNITY.POST_DETAIL, { id }) })

/** What to list of one user's posts. */
export interface PostQuery extends PageQuery {
  userId: Id
  module?: 1 | 2
  type?: number
  /** What that user has among the favourites, instead. */
  collected?: boolean
  recommend?: 'desc'
  sortingFields?: { field: string; order: 'desc' | 'asc' }[]
}

export const listPosts = (query: PostQuery) =>
  request<PageResult<PostRecord>>({ url: COMMUNITY.POST_LIST, method: 'POST', data: query })

export interface NewPost {
  title: string
  content: string
  /** "" or JSON text of a list of {type: "image", url}. */
  media: string
  type: 1 | 2
  categoryPath: Id
}

/** Publishes an idea or an article; answers its id. The same one again, after a lost answer, makes no second post. */
export function addPost(post: NewPost): Promise<ApiResponse<number>> {
  const userId = storage.get<Id>('user_id') ?? ''
  const { title, content, media, type, categoryPath } = post
  return createOnce<PostRecord>({
    kind: 'post',
    record: { userId, ...post },
    create: () =>
      request<number>({ url: COMMUNITY.POST_ADD, method: 'POST', data: { title, content, media, type, categoryPath } }),
    list: () => listPosts({ pageNo: 1, pageSize: 20, userId, module: type }),
    isSame: (one) => one.title === title && one.content === content && (one.media ?? '') === media,
  })
}

// ---- Search --------------------------------------------------------------------------------------------------------

export const searchPosts = (keyword: string, { pageNo, pageSize }: PageQuery = { pageNo: 1, pageSize: 20 }) =>
  request<PageResult<PostRecord>>({ url: COMMUNITY.SEARCH, data: { keyword, current: pageNo, limit: pageSize } })

/** The same from a user's own page, which asks in a body and names its pages as most lists do. */
export const searchFromProfile = (keyword: string, page: PageQuery) =>
  request<PageResult<PostRecord>>({ url: COMMUNITY.SEARCH, data: { keyword, ...page }, forceBody: true })

type HotWord = string | { keyword?: string; word?: string; text?: string }

export const copyOfHotWords = createResponseCache('hot_words')

/** What many look for. */
export async function listHotWords(): Promise<ApiResponse<string[]>> {
  const reply = await request<HotWord[] | Record<string, unknown>>({ url: COMMUNITY.SEARCH_HOT, data: { topN: 8 } })
  const { data } = reply
  const wordOf = (one: HotWord | null) => (typeof one === 'string' ? one : one?.keyword || one?.word || one?.text || '')
  return {
    ...reply,
    data: Array.isArray(data) ? data.map(wordOf).filter(Boolean) : Object.keys(data ?? {}).slice(0, 8),
  }
}

// ---- Favourites ----------------------------------------------------------------------------------------------------

export const listFavouritePosts = ({ pageNo, pageSize }: PageQuery) =>
  request<PostRecord[]>({
    url: COMMUNITY.USER_FAVOURITE_DETAILS,
    data: { entityType: ENTITY.POST, offset: (pageNo - 1) * pageSize, limit: pageSize },
  })

export const collectPost = (postId: number, collected: boolean) =>
  request({ url: COMMUNITY.POST_COLLECT, method: 'POST', data: { postId, collected } })
