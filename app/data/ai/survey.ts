import { PET } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { checkAndRefreshToken, request } from '../../services/request'
import { getCurrentSessionId, getAccessToken } from '../../services/session'
import { settings } from '../../settings'
import { systemInfo } from '../../shell/system'

type Id = number | string

/**
 * An answer that the user can select, or a text field. `title` is the text of the answer, or the label of the text
 * field.
 */
export interface SurveyOption {
  id: Id
  title: string
  letter?: string
}

export interface SurveyQuestion {
  id: Id
  title: string
  /** A single choice, a multiple choice or text fields. Questions of other types are shown, but can't be answered. */
  type: 'Radio' | 'Checkbox' | 'FillBlank' | (string & {})
  children: SurveyOption[]
}

export interface SurveyProject {
  survey?: {
    id?: Id
    title?: string
    description?: string
    children?: SurveyQuestion[]
  }
}

/**
 * The user's answers. For a question, the key is its id, and the value is the id of the selected option or a list of
 * such ids. For a text field, the key is its id, and the value is the entered text.
 */
export type AnswersByQuestion = Record<string, Id | Id[]>

/** The request that saves the answers to a survey. */
export interface SurveyAnswer {
  token: string
  projectId: string
  answer: AnswersByQuestion
  metaInfo: {
    clientInfo: Record<string, string>
    /** Milliseconds since the epoch. */
    answerInfo: { startTime: number; endTime: number }
  }
}

export interface SurveyAnswerRecord {
  answerId?: Id
}

/** A breed that the AI recommends to the user. */
export interface PetAdvice {
  varietyId?: number
  name?: string
  score?: number
  reason?: string
  rank?: number
}

/** Timeout for requests that the AI answers, because it needs more time. */
const EVALUATION_TIMEOUT_MS = 60_000

/**
 * Sends a request that needs the user's token in its data too. The token is read for each request, because it can
 * expire while the user answers the questions. If a request fails because the token was renewed in the meantime, it is
 * sent again. `pageToken` is a token from the URL of the page. It is used instead of the user's token.
 */
async function sendRequestWithToken<Data>(
  pageToken: string | undefined,
  sendRequest: (token: string) => Promise<ApiResponse<Data>>,
) {
  if (pageToken) return sendRequest(pageToken)
  const session = getCurrentSessionId()
  await checkAndRefreshToken()
  const token = getAccessToken() ?? ''
  const hasTokenChanged = () => session === getCurrentSessionId() && token !== getAccessToken()
  const sendRequestWithNewToken = () => sendRequest(getAccessToken()!)
  const reply = await sendRequest(token).catch((error) => {
    if (hasTokenChanged()) return sendRequestWithNewToken()
    throw error
  })
  return hasSucceeded(reply) || !hasTokenChanged() ? reply : sendRequestWithNewToken()
}

/**
 * Loads a survey with its questions. `answerId` is the id of the answers that the user has saved before, or an empty
 * text.
 */
export const loadSurvey = (projectId: string, answerId: Id, pageToken?: string) =>
  sendRequestWithToken(pageToken, (token) =>
    request<SurveyProject>({ url: PET.LOAD_PROJECT, data: { projectId, answerId, token } }),
  )

export const getMyAnswer = (projectId: string, pageToken?: string) =>
  sendRequestWithToken(pageToken, (token) =>
    request<SurveyAnswerRecord[]>({ url: PET.GET_MY_ANSWER, data: { projectId, token } }),
  )

interface CompletedSurvey {
  projectId: string
  answer: AnswersByQuestion
  startTime: number
  /** The browser's user agent, if the survey needs it. */
  agent?: string
}

/** Saves the answers to a survey. The reply contains the id of the new record as `answerId`. */
export function saveAnswer({ projectId, answer, startTime, agent = '' }: CompletedSurvey, pageToken?: string) {
  const { system, platform, model } = systemInfo()
  const clientInfo = {
    agent,
    browser: settings.surveyClient,
    platformVersion: system,
    browserVersion: '',
    platform,
    remoteIp: '',
    region: '',
    deviceType: model,
    cookie: '',
  }
  const metaInfo = { clientInfo, answerInfo: { startTime, endTime: Date.now() } }
  return sendRequestWithToken(pageToken, (token) => {
    const data: SurveyAnswer = { token, projectId, answer, metaInfo }
    return request<SurveyAnswerRecord>({ url: PET.SAVE_ANSWER, method: 'POST', data })
  })
}

const requestEvaluation = <Result>(endpoint: string, surveyId: Id, answerId: Id, pageToken?: string) =>
  sendRequestWithToken(pageToken, (token) =>
    request<Result>({ url: fillPath(endpoint, { surveyId, answerId, token }), timeout: EVALUATION_TIMEOUT_MS }),
  )

/** Lets the AI recommend breeds that suit the user's answers to a survey. */
export const getAiAdvice = (surveyId: Id, answerId: Id, pageToken?: string) =>
  requestEvaluation<{ advice?: PetAdvice[] }>(PET.GET_AI_ADVICE, surveyId, answerId, pageToken)

/** Lets the AI find out which animal is similar to the user, based on the answers to a survey. */
export const getPetPersonality = (surveyId: Id, answerId: Id, pageToken?: string) =>
  requestEvaluation<unknown>(PET.GET_PET_PERSONALITY, surveyId, answerId, pageToken)
