import { PET } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { checkAndRefreshToken, request } from '../../services/request'
import { getSessionNumber, getAccessToken } from '../../services/session'
import { settings } from '../../settings'
import { systemInfo } from '../../shell/system'

type Id = number | string

/** An answer to choose, or a blank to fill in; then `title` is what the blank asks for. */
export interface SurveyOption {
  id: Id
  title: string
  letter?: string
}

export interface SurveyQuestion {
  id: Id
  title: string
  /** One choice, several, or one or more blanks. A type that this version does not know can only be read. */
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

/** By question: the id of the chosen option, or those of several. By blank: what was typed. */
export type GivenAnswers = Record<string, Id | Id[]>

/** What is sent when all questions have been answered. */
export interface SurveyAnswer {
  token: string
  projectId: string
  answer: GivenAnswers
  metaInfo: {
    clientInfo: Record<string, string>
    /** Milliseconds since the epoch. */
    answerInfo: { startTime: number; endTime: number }
  }
}

export interface SurveyAnswerRecord {
  answerId?: Id
}

/** One animal that the backend recommends. */
export interface PetAdvice {
  varietyId?: number
  name?: string
  score?: number
  reason?: string
  rank?: number
}

/** Advice is thought about for a while. */
const PATIENCE = 60_000

/**
 * The survey service wants the user's token a second time, as a value of its own. Somebody may think for longer than a
 * token lasts, so it is read anew for each call; one that was renewed while the call was under way is sent once more.
 * `given` is a token that the page was opened with.
 */
async function withToken<Data>(given: string | undefined, send: (token: string) => Promise<ApiResponse<Data>>) {
  if (given) return send(given)
  const session = getSessionNumber()
  await checkAndRefreshToken()
  const token = getAccessToken() ?? ''
  const isRenewed = () => session === getSessionNumber() && token !== getAccessToken()
  const repeat = () => send(getAccessToken()!)
  const reply = await send(token).catch((failure) => {
    if (isRenewed()) return repeat()
    throw failure
  })
  return hasSucceeded(reply) || !isRenewed() ? reply : repeat()
}

export const loadProject = (projectId: string, answerId: Id, given?: string) =>
  withToken(given, (token) => request<SurveyProject>({ url: PET.LOAD_PROJECT, data: { projectId, answerId, token } }))

export const getMyAnswer = (projectId: string, given?: string) =>
  withToken(given, (token) => request<SurveyAnswerRecord[]>({ url: PET.GET_MY_ANSWER, data: { projectId, token } }))

interface Finished {
  projectId: string
  answer: GivenAnswers
  startTime: number
  /** The browser's own name for itself, where the survey wants it. */
  agent?: string
}

/** Keeps the answers as a new record; `answerId` names it. */
export function saveAnswer({ projectId, answer, startTime, agent = '' }: Finished, given?: string) {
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
  return withToken(given, (token) => {
    const data: SurveyAnswer = { token, projectId, answer, metaInfo }
    return request<SurveyAnswerRecord>({ url: PET.SAVE_ANSWER, method: 'POST', data })
  })
}

const evaluate = <Result>(endpoint: string, surveyId: Id, answerId: Id, given?: string) =>
  withToken(given, (token) =>
    request<Result>({ url: fillPath(endpoint, { surveyId, answerId, token }), timeout: PATIENCE }),
  )

/** Which animals suit whoever gave these answers. */
export const getAiAdvice = (surveyId: Id, answerId: Id, given?: string) =>
  evaluate<{ advice?: PetAdvice[] }>(PET.GET_AI_ADVICE, surveyId, answerId, given)

/** Which animal whoever gave these answers is. */
export const getPetPersonality = (surveyId: Id, answerId: Id, given?: string) =>
  evaluate<unknown>(PET.GET_PET_PERSONALITY, surveyId, answerId, given)
