import { COMMUNITY, COMMUNITY_PATHS } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { ENTITY } from '../general/codes'
import type { Id } from './person'

type EntityType = (typeof ENTITY)[keyof typeof ENTITY]
type EntityTypeExceptComment = Exclude<EntityType, typeof ENTITY.COMMENT>

/** A post, comment, question or answer to which a user reacts, for example with a like. */
export interface ReactionTarget {
  id: Id
  authorId?: Id | null
}

/** Converts an id into the whole number that some requests need. Returns 0 for a missing id. */
const toWholeNumber = (id: Id | null | undefined): number => Number.parseInt(String(id ?? '')) || 0

const sendLikeRequest = (url: string, entityType: EntityType, { id, authorId }: ReactionTarget) =>
  request<{ likedStatus?: number }>({
    url,
    method: 'POST',
    data: { entityType, entityId: id, entityUserId: toWholeNumber(authorId), voteType: 1 },
  })

/** Adds or removes the user's like for a post, question or answer. For comments, use `setCommentLiked`. */
export const setLiked = (entityType: EntityTypeExceptComment, target: ReactionTarget, isLiked: boolean) =>
  sendLikeRequest(isLiked ? COMMUNITY.LIKE : COMMUNITY_PATHS.UNLIKE, entityType, target)

/**
 * Adds or removes the user's like for a comment. The backend has only one request for both, which adds a missing like
 * and removes an existing one. If the user has already made the same change on another phone, the request undoes it and
 * must be sent again.
 */
export async function setCommentLiked(comment: ReactionTarget, isLiked: boolean) {
  const toggleCommentLike = () => sendLikeRequest(COMMUNITY.LIKE, ENTITY.COMMENT, comment)
  const reply = await toggleCommentLike()
  return reply.data?.likedStatus === Number(!isLiked) ? toggleCommentLike() : reply
}

export const setAnswerDisliked = ({ id, authorId }: ReactionTarget, isDisliked: boolean) =>
  request({
    url: fillPath(isDisliked ? COMMUNITY_PATHS.DISLIKE : COMMUNITY_PATHS.UNDISLIKE, {
      entityType: ENTITY.ANSWER,
      entityId: id,
      entityUserId: toWholeNumber(authorId),
    }),
    method: 'POST',
  })

// ---- Favourites ----------------------------------------------------------------------------------------------------

/** Returns the fields with which a request names a post. */
const getPostEntityFields = (postId: Id) => ({ entityType: ENTITY.POST, entityId: postId })

/** Requests whether a post is a favourite of the signed-in user. The reply contains 1 or true if so. */
export const getFavouriteStatus = (postId: Id) =>
  request<number | boolean>({ url: COMMUNITY.FAVOURITE_STATUS, data: getPostEntityFields(postId) })

export const countFavourites = (postId: Id) =>
  request<number>({ url: COMMUNITY.FAVOURITE_COUNT, data: getPostEntityFields(postId) })

/**
 * Adds a post to the user's favourites or removes it. The backend has only one request for both, which adds a missing
 * favourite and removes an existing one. The current status is checked first, because the user may have made the same
 * change on another phone.
 */
export async function setPostFavorite({ id, authorId }: ReactionTarget, isFavourite: boolean): Promise<ApiResponse> {
  const status = await getFavouriteStatus(id)
  if (hasSucceeded(status) && !!status.data === isFavourite) return status
  return request({
    url: COMMUNITY.FAVOURITE_TOGGLE,
    method: 'POST',
    data: { ...getPostEntityFields(id), entityUserId: toWholeNumber(authorId) },
  })
}

// ---- Reports -------------------------------------------------------------------------------------------------------

interface ReportSubmission {
  /** Always 1. The backend finds out by the id whether a post, a comment or something else is reported. */
  targetType: 1
  targetId: string
  /** The reason for the report, from "1" to "6". */
  reportType: string
  content: string
}

export const submitReport = (data: ReportSubmission) => request({ url: COMMUNITY_PATHS.REPORT, method: 'POST', data })
