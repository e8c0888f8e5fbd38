import { COMMUNITY, COMMUNITY_PATHS } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { ENTITY } from '../general/codes'
import type { Id } from './person'

type EntityType = (typeof ENTITY)[keyof typeof ENTITY]

/** Something written, and by whom. */
export interface Writing {
  id: Id
  authorId?: Id | null
}

/** Some calls want the writer's id as a whole number, whatever form it came in. */
const wholeNumber = (id: Id | null | undefined): number => Number.parseInt(String(id ?? '')) || 0

const send = (url: string, entityType: EntityType, { id, authorId }: Writing) =>
  request<{ likedStatus?: number }>({
    url,
    method: 'POST',
    data: { entityType, entityId: id, entityUserId: wholeNumber(authorId), voteType: 1 },
  })

export const setLiked = (entityType: Exclude<EntityType, 2>, writing: Writing, isLiked: boolean) =>
  send(isLiked ? COMMUNITY.LIKE : COMMUNITY_PATHS.UNLIKE, entityType, writing)

/**
 * For comments there is one call, which turns a like into none and back. Where the user's other phone has been quicker,
 * it has undone that, and is sent once more.
 */
export async function setCommentLiked(comment: Writing, isLiked: boolean) {
  const toggle = () => send(COMMUNITY.LIKE, ENTITY.COMMENT, comment)
  const reply = await toggle()
  return reply.data?.likedStatus === Number(!isLiked) ? toggle() : reply
}

export const setDisliked = ({ id, authorId }: Writing, isDisliked: boolean) =>
  request({
    url: fillPath(isDisliked ? COMMUNITY_PATHS.DISLIKE : COMMUNITY_PATHS.UNDISLIKE, {
      entityType: ENTITY.ANSWER,
      entityId: id,
      entityUserId: wholeNumber(authorId),
    }),
    method: 'POST',
  })

// ---- Favourites ----------------------------------------------------------------------------------------------------

const post = (entityId: Id) => ({ entityType: ENTITY.POST, entityId })

/** 1 or true when it is one. */
export const getFavouriteStatus = (postId: Id) =>
  request<number | boolean>({ url: COMMUNITY.FAVOURITE_STATUS, data: post(postId) })

export const countFavourites = (postId: Id) => request<number>({ url: COMMUNITY.FAVOURITE_COUNT, data: post(postId) })

/** One call adds and removes. Where the user's other phone has been quicker, it would undo that. */
export async function setFavourite({ id, authorId }: Writing, isFavourite: boolean): Promise<ApiResponse> {
  const now = await getFavouriteStatus(id)
  if (hasSucceeded(now) && !!now.data === isFavourite) return now
  return request({
    url: COMMUNITY.FAVOURITE_TOGGLE,
    method: 'POST',
    data: { ...post(id), entityUserId: wholeNumber(authorId) },
  })
}

// ---- Reports -------------------------------------------------------------------------------------------------------

interface ReportSubmission {
  /** The same number for whatever is reported; its id says the rest. */
  targetType: 1
  targetId: string
  /** "1" to "6". */
  reportType: string
  content: string
}

export const submitReport = (data: ReportSubmission) => request({ url: COMMUNITY_PATHS.REPORT, method: 'POST', data })
