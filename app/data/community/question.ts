import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import type { ApiResponse, PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import { createOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'
import { isMe, type Id } from './person'
import { listPosts, type PostRecord } from './post'
import { POST_TYPE } from '../general/codes'

export interface QuestionRecord {
  id: number
  /** The user who asks. */
  creator?: Id
  title?: string
  content?: string
  userName?: string
  userAvatar?: string
  createTime?: Time
  viewCount?: number
  answerCount?: number
  likeCount?: number
  /** 1 when the signed-in user likes it. */
  likedStatus?: number
  /** Nothing while the question is unsolved. */
  bestAnswerId?: Id | null
  // Other names under which searches tell the picture.
  headerUrl?: string
  avatar?: string
}

export interface AnswerRecord {
  id: number
  userId?: Id
  /** The writer, when `userId` is missing. */
  creator?: Id
  userName?: string
  userAvatar?: string
  createTime?: Time
  content?: string
  likeCount?: number
  likedStatus?: number
  dislikeCount?: number
  dislikedStatus?: number
}

/** The backend takes no larger page. */
const ALL: PageQuery = { pageNo: 1, pageSize: 100 }

export const getQuestion = (id: Id) => request<QuestionRecord>({ url: fillPath(COMMUNITY.QUESTION_DETAIL, { id }) })

export const listAnswers = (questionId: Id, page = ALL) =>
  request<PageResult<AnswerRecord>>({
    url: fillPath(COMMUNITY.QUESTION_ANSWERS_LIST, { questionId }),
    method: 'POST',
    data: page,
  })

/** Answers the id. The same answer again, after a lost reply, is not written twice. */
export const addAnswer = (questionId: Id, content: string): Promise<ApiResponse<number>> =>
  createOnce<AnswerRecord>({
    kind: 'answer',
    record: { questionId, content },
    create: () =>
      request<number>({
        url: fillPath(COMMUNITY.QUESTION_ANSWER_CREATE, { questionId }),
        method: 'POST',
        data: { content },
      }),
    list: () => listAnswers(questionId),
    isSame: (one) => isMe(one.userId ?? one.creator) && one.content === content,
  })

export const acceptAnswer = (questionId: Id, answerId: Id) =>
  request({ url: fillPath(COMMUNITY.QUESTION_ACCEPT_ANSWER, { questionId, answerId }), method: 'POST' })

/** Answers the id. The same question again, after a lost answer, is not asked twice. */
export function publishQuestion(title: string, content: string): Promise<ApiResponse<number>> {
  const userId = storage.get<Id>('user_id') ?? ''
  return createOnce<PostRecord>({
    kind: 'question',
    record: { userId, title, content },
    create: () => request<number>({ url: COMMUNITY.QUESTION_PUBLISH, method: 'POST', data: { title, content } }),
    list: () => listPosts({ pageNo: 1, pageSize: 20, userId, type: POST_TYPE.QUESTION }),
    isSame: (one) => one.title === title && (one.content ?? '') === content,
  })
}

/** Needs a signed-in user. */
export const searchQuestions = (title: string, page = ALL) =>
  request<PageResult<QuestionRecord>>({ url: COMMUNITY.SEARCH_QUESTIONS, method: 'POST', data: { ...page, title } })
