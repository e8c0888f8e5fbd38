import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import type { ApiResponse, PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import { createRecordOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'
import { isMe, type Id } from './person'
import { listPosts, type PostRecord } from './post'
import { POST_TYPE } from '../general/codes'

export interface QuestionRecord {
  id: number
  /** The id of the user who asked. */
  creator?: Id
  title?: string
  content?: string
  userName?: string
  userAvatar?: string
  createTime?: Time
  viewCount?: number
  answerCount?: number
  likeCount?: number
  /** 1 if the signed-in user likes the question. */
  likedStatus?: number
  /** Null or missing while the question is unsolved. */
  bestAnswerId?: Id | null
  // Search results may contain the user's picture under these names.
  headerUrl?: string
  avatar?: string
}

export interface AnswerRecord {
  id: number
  userId?: Id
  /** The id of the author if `userId` is missing. */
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

/** The largest page that the backend returns. */
const LARGEST_PAGE: PageQuery = { pageNo: 1, pageSize: 100 }

export const getQuestion = (id: Id) => request<QuestionRecord>({ url: fillPath(COMMUNITY.QUESTION_DETAIL, { id }) })

export const listAnswers = (questionId: Id, page = LARGEST_PAGE) =>
  request<PageResult<AnswerRecord>>({
    url: fillPath(COMMUNITY.QUESTION_ANSWERS_LIST, { questionId }),
    method: 'POST',
    data: page,
  })

/**
 * Adds an answer to a question and returns its id. If the connection breaks and the user tries again, the answer is not
 * added twice.
 */
export const addAnswer = (questionId: Id, content: string): Promise<ApiResponse<number>> =>
  createRecordOnce<AnswerRecord>({
    kind: 'answer',
    record: { questionId, content },
    sendCreateRequest: () =>
      request<number>({
        url: fillPath(COMMUNITY.QUESTION_ANSWER_CREATE, { questionId }),
        method: 'POST',
        data: { content },
      }),
    loadExistingRecords: () => listAnswers(questionId),
    isDuplicate: (existingAnswer) =>
      isMe(existingAnswer.userId ?? existingAnswer.creator) && existingAnswer.content === content,
  })

export const acceptAnswer = (questionId: Id, answerId: Id) =>
  request({ url: fillPath(COMMUNITY.QUESTION_ACCEPT_ANSWER, { questionId, answerId }), method: 'POST' })

/**
 * Publishes a question and returns its id. If the connection breaks and the user tries again, no second question is
 * created.
 */
export function publishQuestion(title: string, content: string): Promise<ApiResponse<number>> {
  const userId = storage.get<Id>('user_id') ?? ''
  return createRecordOnce<PostRecord>({
    kind: 'question',
    record: { userId, title, content },
    sendCreateRequest: () =>
      request<number>({ url: COMMUNITY.QUESTION_PUBLISH, method: 'POST', data: { title, content } }),
    loadExistingRecords: () => listPosts({ pageNo: 1, pageSize: 20, userId, type: POST_TYPE.QUESTION }),
    isDuplicate: (existingQuestion) => existingQuestion.title === title && (existingQuestion.content ?? '') === content,
  })
}

/** Searches questions by their title. The user must be signed in. */
export const searchQuestions = (title: string, page = LARGEST_PAGE) =>
  request<PageResult<QuestionRecord>>({ url: COMMUNITY.SEARCH_QUESTIONS, method: 'POST', data: { ...page, title } })
