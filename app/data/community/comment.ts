import { COMMUNITY } from '../../services/endpoints/community'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createRecordOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'
import { isMe, type Id } from './person'

/** A comment on a post, or a reply to a comment. A reply to another reply belongs to the same top-level comment. */
export interface CommentRecord {
  id: number
  commentUserId?: Id
  commentUserName?: string
  commentUserAvatar?: string
  commentContent?: string
  commentTime?: Time
  likeCount?: number
  /** 1 if the signed-in user likes the comment. */
  likedStatus?: number
  /** Number of replies to the comment. */
  childCommentCount?: number
  /** The id of the user to whom a reply is addressed. */
  toUserId?: Id
  toUserName?: string
  // Some backends use these names for the fields above.
  commentNickname?: string
  commentAvatar?: string
  replyCount?: number
  isLiked?: boolean
}

export type CommentSorting = 'time' | 'like'

const POST_COMMENT = 1
const SORT = { time: 0, like: 1 }

export const listComments = (postId: Id, page: PageQuery, sorting: CommentSorting = 'time') =>
  request<PageResult<CommentRecord>>({
    url: COMMUNITY.COMMENT_TOP_LEVEL_LIST,
    data: { postId, type: POST_COMMENT, ...page, sort: SORT[sorting] },
  })

export const listReplies = (topLevelId: Id, page: PageQuery, sorting: CommentSorting = 'time') =>
  request<PageResult<CommentRecord>>({
    url: COMMUNITY.COMMENT_SUB_BY_TOP_LEVEL,
    data: { topLevelId, type: POST_COMMENT, ...page, sort: SORT[sorting] },
  })

/** The top-level comment under which a new reply is shown, and the user to whom it is addressed. */
export interface ReplyTarget {
  topLevelId: Id
  userId?: Id
}

/**
 * Adds a comment or a reply, and returns its id. If the connection breaks and the user tries again, it is not added
 * twice.
 */
export function addComment(postId: Id, content: string, target?: ReplyTarget | null): Promise<ApiResponse<number>> {
  const replyFields = target && {
    parentId: target.topLevelId,
    parentPath: String(target.topLevelId),
    toUserId: target.userId || 0,
  }
  const data = { type: POST_COMMENT, postId, content, ...replyFields }
  return createRecordOnce<CommentRecord>({
    kind: 'comment',
    record: data,
    sendCreateRequest: () => request<number>({ url: COMMUNITY.COMMENT_ADD, method: 'POST', data }),
    loadExistingRecords: () =>
      target
        ? listReplies(target.topLevelId, { pageNo: 1, pageSize: 100 })
        : listComments(postId, { pageNo: 1, pageSize: 20 }),
    isDuplicate: (existingComment) => isMe(existingComment.commentUserId) && existingComment.commentContent === content,
  })
}

/** Deletes a comment and all replies to it. */
export const deleteComment = (id: Id) =>
  treatGoneAsDeleted(request({ url: `${COMMUNITY.COMMENT_DELETE}/${id}`, method: 'POST' }))
