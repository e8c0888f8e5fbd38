/*
 * Records how users react to content. Likes, dislikes and favourites are marks from a user on the
 * id of a post, comment or answer, and reports are rows in a table of their own. The four like and
 * dislike routes go through `setReaction()`, which finds the target, changes the marks and informs
 * the author of a like.
 */
import { COMMUNITY, COMMUNITY_PATHS } from '../../app/services/endpoints/community'
import { ENTITY } from '../../app/data/general/codes'
import type { UserInfo } from '../../app/data/users/user'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, publicRoute, refuse, GONE } from '../core/routes'
import { defineTable } from '../core/store'
import { getExcerpt, addCommunityNotice } from '../users/notices'
import { createMarkAccess, type MarkKind } from './marks'
import { findSignedInUser, createWritingAccess } from './writings'

interface Report {
  /**
   * Consists of the user's id, a space and the target's id. User 7 reporting post 21 gives '7 21',
   * so one user has at most one report per target.
   */
  id: string
  userId: number
  targetId: string
  reportType: string
  content: string
  createTime: number
}
const REPORTS = defineTable<Report>('reports')

/** Routes for likes, dislikes and favourites, and for reports about unwanted content. */
export const reactions: RouteModule = ({ api, store }) => {
  const { posts, comments, answers, countFavourites, buildPagePath } = createWritingAccess(store)
  const marks = createMarkAccess(store)
  const reports = store.open(REPORTS)

  // Any kind other than a comment or an answer is looked up in the posts table, which also
  // contains the questions.
  function requireReactionTarget(input: Input) {
    const kind = input.number('entityType') ?? 0
    const table = { [ENTITY.COMMENT]: comments, [ENTITY.ANSWER]: answers }[kind] ?? posts
    return { kind, ...(table.get(input.text('entityId')) ?? refuse(GONE, '内容已被删除')) }
  }

  // Setting a reaction removes the opposite one, so a user who disliked an answer and now likes it
  // is left with the like only. Removing a reaction doesn't touch the other.
  function setReaction(user: UserInfo, input: Input, reaction: 'like' | 'dislike', isSet: boolean) {
    const { kind, ...target } = requireReactionTarget(input)
    const { id, creator, content } = target
    // For comments, the app sends the same request to add and to remove a like.
    const isActive = isSet && !(kind === ENTITY.COMMENT && marks.hasMarked(user.id, reaction, id))
    marks.setMark(user.id, reaction, id, isActive)
    if (isActive) marks.setMark(user.id, reaction === 'like' ? 'dislike' : 'like', id, false)
    // Only a like that has just been set is announced. Dislikes and removed likes send nothing.
    if (isActive && reaction === 'like')
      addCommunityNotice(store, creator, user, '赞了', `您的「${getExcerpt(content)}」。`, buildPagePath(target))
    return ok({ likedStatus: marks.getMarkStatus(user.id, 'like', id) })
  }
  api.post(COMMUNITY.LIKE, ({ user, input }) => setReaction(user, input, 'like', true))
  api.post(COMMUNITY_PATHS.UNLIKE, ({ user, input }) => setReaction(user, input, 'like', false))
  api.post(COMMUNITY_PATHS.DISLIKE, ({ user, input }) => setReaction(user, input, 'dislike', true))
  api.post(COMMUNITY_PATHS.UNDISLIKE, ({ user, input }) => setReaction(user, input, 'dislike', false))

  const FAVOURITE: MarkKind = 'favourite'
  api.get(COMMUNITY.FAVOURITE_STATUS, publicRoute, (request) =>
    ok(marks.getMarkStatus(findSignedInUser(request)?.id, FAVOURITE, request.input.text('entityId'))),
  )
  // A post that doesn't exist has 0 favourites here instead of being refused.
  api.get(COMMUNITY.FAVOURITE_COUNT, publicRoute, ({ input }) => {
    const post = posts.get(input.text('entityId'))
    return ok(post ? countFavourites(post) : 0)
  })
  api.post(COMMUNITY.FAVOURITE_TOGGLE, ({ user, input }) => {
    const { id } = requireReactionTarget(input)
    // Reverses the current state, so sending the request twice restores it.
    marks.setMark(user.id, FAVOURITE, id, !marks.hasMarked(user.id, FAVOURITE, id))
    return ok(true)
  })
  api.post(COMMUNITY.POST_COLLECT, ({ user, input }) => {
    const post = posts.get(input.text('postId')) ?? refuse(NOT_POSSIBLE, '帖子已删除')
    // Sets the state that the request contains, so repeating the same request changes nothing,
    // unlike the toggle above.
    marks.setMark(user.id, FAVOURITE, post.id, !!input.fields.collected)
    return ok(true)
  })

  api.post(COMMUNITY_PATHS.REPORT, ({ user, input }) => {
    const targetId = input.text('targetId') || refuse(400, '参数 targetId 不正确')
    const reportType = input.text('reportType')
    // Accepts exactly one digit from 1 to 6; '0', '7' and '12' are refused.
    if (!/^[1-6]$/.test(reportType)) refuse(NOT_POSSIBLE, '请选择举报类型')
    // A longer explanation is cut after 500 characters, so the report is still saved.
    const content = input.text('content').slice(0, 500)
    // A second report by the same user replaces the first one.
    reports.add({
      id: `${user.id} ${targetId}`,
      userId: user.id,
      targetId,
      reportType,
      content,
      createTime: Date.now(),
    })
    return ok(true)
  })
}
