import type { FastifyRequest } from 'fastify'
import type { CommentRecord } from '../../app/data/community/comment'
import { COMMUNITY } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import { type Area, NOT_POSSIBLE, ok, open, pageOf, refuse, sameId } from '../core/area'
import { beginningOf, notifyOfDeed } from '../users/notices'
import { marksOf } from './marks'
import { type Comment, readerOf, writingsOf } from './writings'

const BY_LIKES = 1
const LONGEST = 500

/** What readers say to a post: comments, and one level of replies to them. */
export const comments: Area = ({ api, store, bus }) => {
  const writings = writingsOf(store)
  const marks = marksOf(store)
  const all = writings.comments

  function recordOf(comment: Comment, reader?: UserInfo): CommentRecord {
    const { id, creator, content, createTime, toUserId } = comment
    const { username, headerUrl } = writings.person(creator)
    return {
      id,
      commentUserId: creator,
      commentUserName: username,
      commentUserAvatar: headerUrl,
      commentContent: content,
      commentTime: createTime,
      likeCount: writings.likesOf(comment),
      likedStatus: marks.status(reader?.id, 'like', id),
      childCommentCount: all.where('threadId', id).length,
      ...(toUserId && { toUserId, toUserName: writings.person(toUserId).username }),
    }
  }

  /** By time, or the most liked first. */
  function page(request: FastifyRequest, said: Comment[], newestFirst: boolean) {
    const { input } = request
    said.sort((a, b) => (newestFirst ? b.createTime - a.createTime : a.createTime - b.createTime))
    if (input.number('sort') === BY_LIKES) said.sort((a, b) => writings.likesOf(b) - writings.likesOf(a))
    const { list, total } = pageOf(said, input)
    const reader = readerOf(request)
    return ok({ list: list.map((comment) => recordOf(comment, reader)), total })
  }

  api.get(COMMUNITY.COMMENT_TOP_LEVEL_LIST, open, (request) => {
    const said = all.where('postId', request.input.text('postId'))
    return page(
      request,
      said.filter(({ threadId }) => !threadId),
      true,
    )
  })

  // A talk is read from its beginning.
  api.get(COMMUNITY.COMMENT_SUB_BY_TOP_LEVEL, open, (request) =>
    page(request, all.where('threadId', request.input.text('topLevelId')), false),
  )

  api.post(COMMUNITY.COMMENT_ADD, ({ user, input }) => {
    const content = input.text('content') || refuse(NOT_POSSIBLE, '请输入评论内容')
    if (content.length > LONGEST) refuse(NOT_POSSIBLE, `评论不能超过${LONGEST}个字`)
    const post = writings.post(input.text('postId'))
    const parent = input.has('parentId') ? all.get(input.text('parentId')) : undefined
    if (input.has('parentId') && parent?.postId !== post.id) refuse(NOT_POSSIBLE, '这条评论已被删除')
    const comment: Comment = { ...writings.newWriting(user.id, content), postId: post.id }
    if (parent) {
      comment.threadId = parent.threadId ?? parent.id
      const talk = [all.get(comment.threadId), ...all.where('threadId', comment.threadId)]
      comment.toUserId = talk.find((one) => sameId(one?.creator, input.text('toUserId')))?.creator
    }
    notifyOfDeed(
      store,
      comment.toUserId ?? post.creator,
      user,
      '回复了',
      `您：${beginningOf(content)}`,
      writings.pageOf(post),
    )
    return ok(all.add(comment).id)
  })

  api.post<{ Params: { id: string } }>(`${COMMUNITY.COMMENT_DELETE}/:id`, ({ user, params }) => {
    const comment = all.get(params.id)
    if (comment && comment.creator !== user.id) refuse(NOT_POSSIBLE, '只能删除自己的评论')
    writings.removeComment(params.id)
    return ok(true)
  })

  bus.on('account-deleted', (userId) => {
    for (const { id } of all.where('creator', userId)) writings.removeComment(id)
  })
}
