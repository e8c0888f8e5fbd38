import { COMMUNITY, COMMUNITY_PATHS } from '../../app/services/endpoints/community'
import { ENTITY } from '../../app/data/general/codes'
import type { UserInfo } from '../../app/data/users/user'
import { type Area, type Input, NOT_POSSIBLE, ok, open, refuse, GONE } from '../core/area'
import { defineTable } from '../core/store'
import { beginningOf, notifyOfDeed } from '../users/notices'
import { marksOf, type MarkKind } from './marks'
import { readerOf, writingsOf } from './writings'

interface Report {
  id: string
  userId: number
  targetId: string
  reportType: string
  content: string
  createTime: number
}
const REPORTS = defineTable<Report>('reports')

/** Likes, dislikes, favourites, and reports of what should not be there. */
export const reactions: Area = ({ api, store }) => {
  const { posts, comments, answers, favouritesOf, pageOf } = writingsOf(store)
  const marks = marksOf(store)
  const reports = store.open(REPORTS)

  function thingOf(input: Input) {
    const kind = input.number('entityType') ?? 0
    const table = { [ENTITY.COMMENT]: comments, [ENTITY.ANSWER]: answers }[kind] ?? posts
    return { kind, ...(table.get(input.text('entityId')) ?? refuse(GONE, '内容已被删除')) }
  }

  function react(user: UserInfo, input: Input, mark: 'like' | 'dislike', isSet: boolean) {
    const { kind, ...thing } = thingOf(input)
    const { id, creator, content } = thing
    // The app sends the same call for a comment that is liked already and means to take the like away.
    const becomes = isSet && !(kind === ENTITY.COMMENT && marks.has(user.id, mark, id))
    marks.set(user.id, mark, id, becomes)
    if (becomes) marks.set(user.id, mark === 'like' ? 'dislike' : 'like', id, false)
    if (becomes && mark === 'like')
      notifyOfDeed(store, creator, user, '赞了', `您的「${beginningOf(content)}」。`, pageOf(thing))
    return ok({ likedStatus: marks.status(user.id, 'like', id) })
  }
  api.post(COMMUNITY.LIKE, ({ user, input }) => react(user, input, 'like', true))
  api.post(COMMUNITY_PATHS.UNLIKE, ({ user, input }) => react(user, input, 'like', false))
  api.post(COMMUNITY_PATHS.DISLIKE, ({ user, input }) => react(user, input, 'dislike', true))
  api.post(COMMUNITY_PATHS.UNDISLIKE, ({ user, input }) => react(user, input, 'dislike', false))

  const FAVOURITE: MarkKind = 'favourite'
  api.get(COMMUNITY.FAVOURITE_STATUS, open, (request) =>
    ok(marks.status(readerOf(request)?.id, FAVOURITE, request.input.text('entityId'))),
  )
  api.get(COMMUNITY.FAVOURITE_COUNT, open, ({ input }) => {
    const post = posts.get(input.text('entityId'))
    return ok(post ? favouritesOf(post) : 0)
  })
  api.post(COMMUNITY.FAVOURITE_TOGGLE, ({ user, input }) => {
    const { id } = thingOf(input)
    marks.set(user.id, FAVOURITE, id, !marks.has(user.id, FAVOURITE, id))
    return ok(true)
  })
  api.post(COMMUNITY.POST_COLLECT, ({ user, input }) => {
    const post = posts.get(input.text('postId')) ?? refuse(NOT_POSSIBLE, '帖子已删除')
    marks.set(user.id, FAVOURITE, post.id, !!input.all.collected)
    return ok(true)
  })

  api.post(COMMUNITY_PATHS.REPORT, ({ user, input }) => {
    const targetId = input.text('targetId') || refuse(400, '参数 targetId 不正确')
    const reportType = input.text('reportType')
    if (!/^[1-6]$/.test(reportType)) refuse(NOT_POSSIBLE, '请选择举报类型')
    const content = input.text('content').slice(0, 500)
    // Reported once more, it says what the user said last.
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
