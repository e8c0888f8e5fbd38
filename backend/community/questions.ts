import type { AnswerRecord, QuestionRecord } from '../../app/data/community/question'
import { POST_TYPE } from '../../app/data/general/codes'
import { COMMUNITY } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import { type Area, NOT_POSSIBLE, ok, open, pageOf, refuse, route, GONE } from '../core/area'
import type { Id } from '../core/store'
import { notifyOfDeed } from '../users/notices'
import { marksOf } from './marks'
import { type Answer, type Post, readerOf, writingsOf } from './writings'

const LONGEST = { title: 200, content: 1000, answer: 5000 }

/** Questions, their answers, and which of them was the right one. */
export const questions: Area = ({ api, store, bus }) => {
  const writings = writingsOf(store)
  const marks = marksOf(store)
  const { posts, answers } = writings

  function questionOf(id: Id) {
    const post = posts.get(id)
    return post?.type === POST_TYPE.QUESTION ? post : refuse(GONE, '问题不存在或已被删除')
  }

  function recordOf(question: Post, reader?: UserInfo): QuestionRecord {
    const { id, creator, title, content, createTime, bestAnswerId } = question
    const { username, headerUrl } = writings.person(creator)
    return {
      id,
      creator,
      title,
      content,
      userName: username,
      userAvatar: headerUrl,
      createTime,
      viewCount: writings.viewsOf(question),
      answerCount: answers.where('questionId', id).length,
      likeCount: writings.likesOf(question),
      likedStatus: marks.status(reader?.id, 'like', id),
      bestAnswerId: bestAnswerId ?? null,
    }
  }

  function answerRecordOf(answer: Answer, reader?: UserInfo): AnswerRecord {
    const { id, creator, content, createTime, dislikes } = answer
    const { username, headerUrl } = writings.person(creator)
    return {
      id,
      userId: creator,
      userName: username,
      userAvatar: headerUrl,
      createTime,
      content,
      likeCount: writings.likesOf(answer),
      likedStatus: marks.status(reader?.id, 'like', id),
      dislikeCount: dislikes + marks.count('dislike', id),
      dislikedStatus: marks.status(reader?.id, 'dislike', id),
    }
  }

  api.get<{ Params: { id: string } }>(route(COMMUNITY.QUESTION_DETAIL), open, (request) => {
    const question = questionOf(request.params.id)
    const reader = readerOf(request)
    if (reader) marks.set(reader.id, 'view', question.id, true)
    return ok(recordOf(question, reader))
  })

  api.post<{ Params: { questionId: string } }>(route(COMMUNITY.QUESTION_ANSWERS_LIST), open, (request) => {
    const given = answers.where('questionId', questionOf(request.params.questionId).id)
    const { list, total } = pageOf(
      given.sort((a, b) => b.createTime - a.createTime),
      request.input,
    )
    const reader = readerOf(request)
    return ok({ list: list.map((answer) => answerRecordOf(answer, reader)), total })
  })

  api.post<{ Params: { questionId: string } }>(route(COMMUNITY.QUESTION_ANSWER_CREATE), ({ user, input, params }) => {
    const question = questionOf(params.questionId)
    if (question.bestAnswerId) refuse(NOT_POSSIBLE, '问题已解决，无法回答')
    const content = input.text('content') || refuse(NOT_POSSIBLE, '请输入回答内容')
    if (content.length > LONGEST.answer) refuse(NOT_POSSIBLE, `回答不能超过${LONGEST.answer}个字`)
    const answer = { ...writings.newWriting(user.id, content), questionId: question.id, dislikes: 0 }
    notifyOfDeed(store, question.creator, user, '回答了', `您的问题「${question.title}」。`, writings.pageOf(question))
    return ok(answers.add(answer).id)
  })

  api.post<{ Params: { questionId: string; answerId: string } }>(
    route(COMMUNITY.QUESTION_ACCEPT_ANSWER),
    ({ user, params }) => {
      const question = questionOf(params.questionId)
      const answer = answers.get(params.answerId)
      if (question.creator !== user.id) refuse(NOT_POSSIBLE, '只有提问者可以采纳回答')
      if (answer?.questionId !== question.id) refuse(NOT_POSSIBLE, '这个回答已被删除')
      if (question.bestAnswerId && question.bestAnswerId !== answer!.id) refuse(NOT_POSSIBLE, '已经采纳过其他回答')
      posts.update(question.id, { bestAnswerId: answer!.id })
      notifyOfDeed(
        store,
        answer!.creator,
        user,
        '采纳了',
        `您对问题「${question.title}」的回答。`,
        writings.pageOf(question),
      )
      return ok(true)
    },
  )

  api.post(COMMUNITY.QUESTION_PUBLISH, ({ user, input }) => {
    const title = input.text('title') || refuse(NOT_POSSIBLE, '请输入问题')
    const content = input.text('content')
    if (title.length > LONGEST.title) refuse(NOT_POSSIBLE, `问题不能超过${LONGEST.title}个字`)
    if (content.length > LONGEST.content) refuse(NOT_POSSIBLE, `说明不能超过${LONGEST.content}个字`)
    const question = { ...writings.newWriting(user.id, content), title, type: POST_TYPE.QUESTION, media: '' } as const
    return ok(posts.add({ ...question, favourites: 0, views: 0 }).id)
  })

  api.post(COMMUNITY.SEARCH_QUESTIONS, ({ user, input }) => {
    const wanted = input.text('title').toLowerCase()
    const found = posts
      .where('type', POST_TYPE.QUESTION)
      .filter((one) => `${one.title}\n${one.content}`.toLowerCase().includes(wanted))
    const { list, total } = pageOf(
      found.sort((a, b) => b.createTime - a.createTime),
      input,
    )
    return ok({ list: list.map((question) => recordOf(question, user)), total })
  })

  bus.on('account-deleted', (userId) => {
    for (const { id } of answers.where('creator', userId)) writings.removeAnswer(id)
  })
}
