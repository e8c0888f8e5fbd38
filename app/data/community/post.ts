import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import type { ApiResponse, PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createResponseCache } from '../../services/response-cache'
import { storage } from '../../shell/storage'
import { ENTITY } from '../general/codes'
import { createRecordOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'
import type { CommunityUser, Id } from './person'

/** A text that a user has published in the community: an idea, an article or a question. */
export interface PostRecord {
  id: number
  title?: string
  /** Plain text for an idea, HTML for an article. */
  content?: string
  /** The URLs of the pictures, as JSON text or separated by commas. Parse them with `getPictureUrls`. */
  media?: string
  /** A value of `POST_TYPE`. */
  type?: number
  /** A value of `POST_MODULE`. */
  module?: number
  coverImage?: string
  images?: string[]
  likeCount?: number
  /** Only present in search results: 1 if the signed-in user likes the post. */
  likedStatus?: number
  commentCount?: number
  viewCount?: number
  creator?: Id
  creatorUser?: Partial<CommunityUser>
  createTime?: Time
  address?: string
  tags?: string[]
  // Only some backends return the author and these other fields with the post.
  authorId?: Id
  createBy?: Id
  authorName?: string
  createName?: string
  authorAvatar?: string
  creatorName?: string
  followStatus?: number
  collectCount?: number
}

/** A post with everything that its page shows. Each status is 1 for yes. */
export interface PostDetail {
  post: PostRecord
  user?: CommunityUser
  likeCount?: number
  likeStatus?: number
  followStatus?: number
  collectedCount?: number
  collectedStatus?: number
}

/** Requests a post. Some backends return only the `PostRecord`. */
export const getPost = (id: Id) => request<PostDetail | PostRecord>({ url: fillPath(COMMUNITY.POST_DETAIL, { id }) })

/** The query for a list of posts that a user has written or added to their favourites. */
export interface PostQuery extends PageQuery {
  userId: Id
  module?: 1 | 2
  type?: number
  /** If true, lists the user's favourite posts instead of the posts that they have written. */
  collected?: boolean
  recommend?: 'desc'
  sortingFields?: { field: string; order: 'desc' | 'asc' }[]
}

export const listPosts = (query: PostQuery) =>
  request<PageResult<PostRecord>>({ url: COMMUNITY.POST_LIST, method: 'POST', data: query })

export interface NewPost {
  title: string
  content: string
  /** An empty text, or a JSON list of {type: "image", url}. */
  media: string
  type: 1 | 2
  categoryPath: Id
}

/**
 * Publishes an idea or an article and returns its id. If the connection breaks and the user tries again, no second post
 * is created.
 */
export function addPost(post: NewPost): Promise<ApiResponse<number>> {
  const userId = storage.get<Id>('user_id') ?? ''
  const { title, content, media, type, categoryPath } = post
  return createRecordOnce<PostRecord>({
    kind: 'post',
    record: { userId, ...post },
    sendCreateRequest: () =>
      request<number>({ url: COMMUNITY.POST_ADD, method: 'POST', data: { title, content, media, type, categoryPath } }),
    loadExistingRecords: () => listPosts({ pageNo: 1, pageSize: 20, userId, module: type }),
    isDuplicate: (existingPost) =>
      existingPost.title === title && existingPost.content === content && (existingPost.media ?? '') === media,
  })
}

// ---- Search --------------------------------------------------------------------------------------------------------

export const searchPosts = (keyword: string, { pageNo, pageSize }: PageQuery = { pageNo: 1, pageSize: 20 }) =>
  request<PageResult<PostRecord>>({ url: COMMUNITY.SEARCH, data: { keyword, current: pageNo, limit: pageSize } })

/**
 * Searches posts like `searchPosts`, but for the user's profile page. It sends the query in the request body, and names
 * the page number and page size like most other lists.
 */
export const searchPostsForProfilePage = (keyword: string, page: PageQuery) =>
  request<PageResult<PostRecord>>({ url: COMMUNITY.SEARCH, data: { keyword, ...page }, forceBody: true })

type ServerSearchTerm = string | { keyword?: string; word?: string; text?: string }

export const popularSearchTermsCache = createResponseCache('hot_words')

/** Requests the most frequent search terms. */
export async function listPopularSearchTerms(): Promise<ApiResponse<string[]>> {
  const reply = await request<ServerSearchTerm[] | Record<string, unknown>>({
    url: COMMUNITY.SEARCH_HOT,
    data: { topN: 8 },
  })
  const { data } = reply
  const getTermText = (term: ServerSearchTerm | null) =>
    typeof term === 'string' ? term : term?.keyword || term?.word || term?.text || ''
  return {
    ...reply,
    data: Array.isArray(data) ? data.map(getTermText).filter(Boolean) : Object.keys(data ?? {}).slice(0, 8),
  }
}

// ---- Favourites ----------------------------------------------------------------------------------------------------

export const listFavouritePosts = ({ pageNo, pageSize }: PageQuery) =>
  request<PostRecord[]>({
    url: COMMUNITY.USER_FAVOURITE_DETAILS,
    data: { entityType: ENTITY.POST, offset: (pageNo - 1) * pageSize, limit: pageSize },
  })

/** Adds a post to the favourites of the signed-in user, or removes it. */
export const setPostFavoriteById = (postId: number, isFavourite: boolean) =>
  request({ url: COMMUNITY.POST_COLLECT, method: 'POST', data: { postId, collected: isFavourite } })
