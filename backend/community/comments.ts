/*
 * Lists, adds and deletes comments, and removes a user's comments when their account is deleted.
 * Threads have two levels: a top-level comment has no `threadId`, and a reply carries the id of
 * the top-level comment even when it answers another reply. Both list routes pick comments from
 * the table and pass them to one helper, which sorts, pages and converts them. Adding checks text,
 * post and parent before it sends a notice and stores the comment.
 */
import type { FastifyRequest } from 'fastify'
import type { CommentRecord } from '../../app/data/community/comment'
import { COMMUNITY } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, paginate, refuse, isSameId } from '../core/routes'
import { getExcerpt, addCommunityNotice } from '../users/notices'
import { createMarkAccess } from './marks'
import { type Comment, findSignedInUser, createWritingAccess } from './writings'

const SORT_BY_LIKES = 1
const MAX_COMMENT_LENGTH = 500

/** Routes for comments on posts, and for replies to comments. */
export const comments: RouteModule = ({ api, store, bus }) => {
  const writings = createWritingAccess(store)
  const marks = createMarkAccess(store)
  const table = writings.comments

  // Without a `reader`, the mark key starts with `undefined` and matches no stored mark, so
  // `likedStatus` is 0.
  function toCommentRecord(comment: Comment, reader?: UserInfo): CommentRecord {
    const { id, creator, content, createTime, toUserId } = comment
    const { username, headerUrl } = writings.getAuthor(creator)
    return {
      id,
      commentUserId: creator,
      commentUserName: username,
      commentUserAvatar: headerUrl,
      commentContent: content,
      commentTime: createTime,
      likeCount: writings.countLikes(comment),
      likedStatus: marks.getMarkStatus(reader?.id, 'like', id),
      childCommentCount: table.where('threadId', id).length,
      ...(toUserId && { toUserId, toUserName: writings.getAuthor(toUserId).username }),
    }
  }

  /** Returns a page of comments, sorted by time or by likes as the request asks. */
  function createCommentPageReply(request: FastifyRequest, comments: Comment[], isNewestFirst: boolean) {
    const { input } = request
    comments.sort((a, b) => (isNewestFirst ? b.createTime - a.createTime : a.createTime - b.createTime))
    // This second sort is stable, so comments with equal likes stay in order of time: likes of 2,
    // 5, 2 become the 5, then the two others as they were. Both sorts must come before `paginate`,
    // or pages would be cut from an unsorted list.
    if (input.number('sort') === SORT_BY_LIKES) comments.sort((a, b) => writings.countLikes(b) - writings.countLikes(a))
    const { list, total } = paginate(comments, input)
    const reader = findSignedInUser(request)
    return ok({ list: list.map((comment) => toCommentRecord(comment, reader)), total })
  }

  api.get(COMMUNITY.COMMENT_TOP_LEVEL_LIST, publicRoute, (request) => {
    const postComments = table.where('postId', request.input.text('postId'))
    return createCommentPageReply(
      request,
      postComments.filter(({ threadId }) => !threadId),
      true,
    )
  })

  // Replies to a comment are shown from the oldest to the newest, like a conversation.
  api.get(COMMUNITY.COMMENT_SUB_BY_TOP_LEVEL, publicRoute, (request) =>
    createCommentPageReply(request, table.where('threadId', request.input.text('topLevelId')), false),
  )

  api.post(COMMUNITY.COMMENT_ADD, ({ user, input }) => {
    const content = input.text('content') || refuse(NOT_POSSIBLE, '请输入评论内容')
    if (content.length > MAX_COMMENT_LENGTH) refuse(NOT_POSSIBLE, `评论不能超过${MAX_COMMENT_LENGTH}个字`)
    const post = writings.requirePost(input.text('postId'))
    const parent = input.has('parentId') ? table.get(input.text('parentId')) : undefined
    // Covers two cases: a parent that isn't found gives `undefined`, and a parent below another
    // post has a different `postId`.
    if (input.has('parentId') && parent?.postId !== post.id) refuse(NOT_POSSIBLE, '这条评论已被删除')
    const comment: Comment = { ...writings.createWriting(user.id, content), postId: post.id }
    if (parent) {
      // A reply to reply 8 in thread 5 gets `threadId` 5, and so does a reply to comment 5 itself.
      comment.threadId = parent.threadId ?? parent.id
      // The person addressed must have written in this thread. Otherwise `find` gives `undefined`,
      // and the notice goes to the author of the post.
      const thread = [table.get(comment.threadId), ...table.where('threadId', comment.threadId)]
      comment.toUserId = thread.find((otherComment) => isSameId(otherComment?.creator, input.text('toUserId')))?.creator
    }
    addCommunityNotice(
      store,
      comment.toUserId ?? post.creator,
      user,
      '回复了',
      `您：${getExcerpt(content)}`,
      writings.buildPagePath(post),
    )
    return ok(table.add(comment).id)
  })

  api.post<{ Params: { id: string } }>(`${COMMUNITY.COMMENT_DELETE}/:id`, ({ user, params }) => {
    const comment = table.get(params.id)
    // An unknown id passes this check, so `removeComment` must cope with ids that aren't comments,
    // such as the id of a post.
    if (comment && comment.creator !== user.id) refuse(NOT_POSSIBLE, '只能删除自己的评论')
    writings.removeComment(params.id)
    return ok(true)
  })

  bus.on('account-deleted', (userId) => {
    for (const { id } of table.where('creator', userId)) writings.removeComment(id)
  })
}
