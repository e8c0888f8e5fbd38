import { COMMUNITY } from '../../services/endpoints/community'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'
import { isMe, type Id } from './person'

/** A comment on a post, or a reply to one: every reply stands under a comment, also one that answers another reply. */
export interface CommentRecord {
  id: number
  commentUserId?: Id
  commentUserName?: string
  commentUserAvatar?: string
  commentContent?: string
  commentTime?: Time
  likeCount?: number
  /** 1 when the signed-in user likes it. */
  likedStatus?: number
  /** How many replies a comment has. */
  childCommentCount?: number
  /** Whom a reply answers. */
  toUserId?: Id
  toUserName?: string
  // Other names under which some installations tell the same.
  commentNickname?: string
  commentAvatar?: string
  replyCount?: number
  isLiked?: boolean
}

export type CommentOrder = 'time' | 'like'

const ON_A_POST = 1
const SORT = { time: 0, like: 1 }

export const listComments = (postId: Id, page: PageQuery, order: CommentOrder = 'time') =>
  request<PageResult<CommentRecord>>({
    url: COMMUNITY.COMMENT_TOP_LEVEL_LIST,
    data: { postId, type: ON_A_POST, ...page, sort: SORT[order] },
  })

export const listReplies = (topLevelId: Id, page: PageQuery, order: CommentOrder = 'time') =>
  request<PageResult<CommentRecord>>({
    url: COMMUNITY.COMMENT_SUB_BY_TOP_LEVEL,
    data: { topLevelId, type: ON_A_POST, ...page, sort: SORT[order] },
  })

/** What a reply answers: the comment above it, and the user. */
export interface ReplyTarget {
  topLevelId: Id
  userId?: Id
}

/** Answers the id. The same words again, after a lost answer, are not said twice. */
export function addComment(postId: Id, content: string, target?: ReplyTarget | null): Promise<ApiResponse<number>> {
  const reply = target && {
    parentId: target.topLevelId,
    parentPath: String(target.topLevelId),
    toUserId: target.userId || 0,
  }
  const data = { type: ON_A_POST, postId, content, ...reply }
  return createOnce<CommentRecord>({
    kind: 'comment',
    record: data,
    create: () => request<number>({ url: COMMUNITY.COMMENT_ADD, method: 'POST', data }),
    list: () =>
      target
        ? listReplies(target.topLevelId, { pageNo: 1, pageSize: 100 })
        : listComments(postId, { pageNo: 1, pageSize: 20 }),
    isSame: (one) => isMe(one.commentUserId) && one.commentContent === content,
  })
}

/** A comment takes the replies to it along. */
export const deleteComment = (id: Id) =>
  treatGoneAsDeleted(request({ url: `${COMMUNITY.COMMENT_DELETE}/${id}`, method: 'POST' }))
