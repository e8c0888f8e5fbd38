/*
 * Lets users publish, find and answer questions, and lets the author of a question accept one
 * answer. Questions are rows of the posts table with their own type, while answers have a table of
 * their own and point to their question with `questionId`. A question takes answers until
 * `bestAnswerId` is set. Rows are converted to records for the app on each request, with counts
 * and the reader's own marks added. When an account is deleted, this module removes its answers;
 * its questions are removed together with its other posts.
 */
import type { AnswerRecord, QuestionRecord } from '../../app/data/community/question'
import { POST_TYPE } from '../../app/data/general/codes'
import { COMMUNITY } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, paginate, refuse, toRoutePath, GONE } from '../core/routes'
import type { Id } from '../core/store'
import { addCommunityNotice } from '../users/notices'
import { createMarkAccess } from './marks'
import { type Answer, type Post, findSignedInUser, createWritingAccess } from './writings'

/**
 * Numbers of characters. The routes below compare them with the complete text, so that a refusal
 * can tell the user the limit.
 */
const MAX_LENGTHS = { title: 200, content: 1000, answer: 5000 }

/** Routes for questions, their answers, and the answer that the author of a question accepts. */
export const questions: RouteModule = ({ api, store, bus }) => {
  const writings = createWritingAccess(store)
  const marks = createMarkAccess(store)
  const { posts, answers } = writings

  // Ideas and articles share the table, so their ids are refused here in the same way as an id
  // that doesn't exist. The routes below can therefore rely on having a question.
  function requireQuestion(id: Id) {
    const post = posts.get(id)
    return post?.type === POST_TYPE.QUESTION ? post : refuse(GONE, '问题不存在或已被删除')
  }

  // An open question gets null as `bestAnswerId`, because a field that is undefined would be
  // missing from the JSON.
  function toQuestionRecord(question: Post, reader?: UserInfo): QuestionRecord {
    const { id, creator, title, content, createTime, bestAnswerId } = question
    const { username, headerUrl } = writings.getAuthor(creator)
    return {
      id,
      creator,
      title,
      content,
      userName: username,
      userAvatar: headerUrl,
      createTime,
      viewCount: writings.countViews(question),
      answerCount: answers.where('questionId', id).length,
      likeCount: writings.countLikes(question),
      likedStatus: marks.getMarkStatus(reader?.id, 'like', id),
      bestAnswerId: bestAnswerId ?? null,
    }
  }

  // `dislikes` is the number the answer was saved with, and marks are added to it. A sample answer
  // saved with 2 dislikes shows 4 after two users have disliked it; answers written in the app
  // start at 0.
  function toAnswerRecord(answer: Answer, reader?: UserInfo): AnswerRecord {
    const { id, creator, content, createTime, dislikes } = answer
    const { username, headerUrl } = writings.getAuthor(creator)
    return {
      id,
      userId: creator,
      userName: username,
      userAvatar: headerUrl,
      createTime,
      content,
      likeCount: writings.countLikes(answer),
      likedStatus: marks.getMarkStatus(reader?.id, 'like', id),
      dislikeCount: dislikes + marks.countMarks('dislike', id),
      dislikedStatus: marks.getMarkStatus(reader?.id, 'dislike', id),
    }
  }

  api.get<{ Params: { id: string } }>(toRoutePath(COMMUNITY.QUESTION_DETAIL), publicRoute, (request) => {
    const question = requireQuestion(request.params.id)
    const reader = findSignedInUser(request)
    // Visitors who are not signed in can read the question but leave no view mark.
    if (reader) marks.setMark(reader.id, 'view', question.id, true)
    return ok(toQuestionRecord(question, reader))
  })

  api.post<{ Params: { questionId: string } }>(toRoutePath(COMMUNITY.QUESTION_ANSWERS_LIST), publicRoute, (request) => {
    // Looks up the question first, so that an unknown id is refused instead of returning an empty
    // list.
    const questionAnswers = answers.where('questionId', requireQuestion(request.params.questionId).id)
    const { list, total } = paginate(
      questionAnswers.sort((a, b) => b.createTime - a.createTime),
      request.input,
    )
    const reader = findSignedInUser(request)
    return ok({ list: list.map((answer) => toAnswerRecord(answer, reader)), total })
  })

  api.post<{ Params: { questionId: string } }>(
    toRoutePath(COMMUNITY.QUESTION_ANSWER_CREATE),
    ({ user, input, params }) => {
      const question = requireQuestion(params.questionId)
      // Accepting an answer closes the question for new ones.
      if (question.bestAnswerId) refuse(NOT_POSSIBLE, '问题已解决，无法回答')
      const content = input.text('content') || refuse(NOT_POSSIBLE, '请输入回答内容')
      if (content.length > MAX_LENGTHS.answer) refuse(NOT_POSSIBLE, `回答不能超过${MAX_LENGTHS.answer}个字`)
      // Saves the id of the question that was found, not the text from the URL. Accepting an
      // answer later compares both ids with `!==`, which would fail for a string and a number.
      const answer = { ...writings.createWriting(user.id, content), questionId: question.id, dislikes: 0 }
      addCommunityNotice(
        store,
        question.creator,
        user,
        '回答了',
        `您的问题「${question.title}」。`,
        writings.buildPagePath(question),
      )
      return ok(answers.add(answer).id)
    },
  )

  api.post<{ Params: { questionId: string; answerId: string } }>(
    toRoutePath(COMMUNITY.QUESTION_ACCEPT_ANSWER),
    ({ user, params }) => {
      const question = requireQuestion(params.questionId)
      const answer = answers.get(params.answerId)
      if (question.creator !== user.id) refuse(NOT_POSSIBLE, '只有提问者可以采纳回答')
      // Covers two cases: without an answer, the left side is undefined, and an answer to another
      // question has a different id. After this line `answer` is known to exist, which the `!`
      // below depends on.
      if (answer?.questionId !== question.id) refuse(NOT_POSSIBLE, '这个回答已被删除')
      // Accepting the same answer again is allowed. If answer 202 is accepted, a request for 202
      // passes and one for 203 is refused.
      if (question.bestAnswerId && question.bestAnswerId !== answer!.id) refuse(NOT_POSSIBLE, '已经采纳过其他回答')
      posts.update(question.id, { bestAnswerId: answer!.id })
      addCommunityNotice(
        store,
        answer!.creator,
        user,
        '采纳了',
        `您对问题「${question.title}」的回答。`,
        writings.buildPagePath(question),
      )
      return ok(true)
    },
  )

  api.post(COMMUNITY.QUESTION_PUBLISH, ({ user, input }) => {
    const title = input.text('title') || refuse(NOT_POSSIBLE, '请输入问题')
    // The explanation may be empty; only the title is required.
    const content = input.text('content')
    if (title.length > MAX_LENGTHS.title) refuse(NOT_POSSIBLE, `问题不能超过${MAX_LENGTHS.title}个字`)
    if (content.length > MAX_LENGTHS.content) refuse(NOT_POSSIBLE, `说明不能超过${MAX_LENGTHS.content}个字`)
    const question = {
      ...writings.createWriting(user.id, content),
      title,
      type: POST_TYPE.QUESTION,
      media: '',
    } as const
    return ok(posts.add({ ...question, favourites: 0, views: 0 }).id)
  })

  api.post(COMMUNITY.SEARCH_QUESTIONS, ({ user, input }) => {
    const searchText = input.text('title').toLowerCase()
    // The line break keeps a match from running from the end of the title into the content. An
    // empty search text is contained in every text, so it lists all questions.
    const matchingQuestions = posts
      .where('type', POST_TYPE.QUESTION)
      .filter((question) => `${question.title}\n${question.content}`.toLowerCase().includes(searchText))
    const { list, total } = paginate(
      matchingQuestions.sort((a, b) => b.createTime - a.createTime),
      input,
    )
    return ok({ list: list.map((question) => toQuestionRecord(question, user)), total })
  })

  // Questions need no code here: the posts module removes every row of the posts table that the
  // user created.
  bus.on('account-deleted', (userId) => {
    for (const { id } of answers.where('creator', userId)) writings.removeAnswer(id)
  })
}
