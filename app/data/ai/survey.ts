import { PET } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { checkAndRefreshToken, request } from '../../services/request'
import { getAccessToken } from '../../services/session'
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
 * token lasts, so it is read anew for each call.
 */
async function currentToken(): Promise<string> {
  await checkAndRefreshToken()
  return getAccessToken() ?? ''
}

/** `token` is one that the page was opened with, else empty. */
export async function loadProject(projectId: string, answerId: Id, token = '') {
  const data = { projectId, answerId, token: token || (await currentToken()) }
  return request<SurveyProject>({ url: PET.LOAD_PROJECT, data })
}

export async function getMyAnswer(projectId: string, token = '') {
  const data = { projectId, token: token || (await currentToken()) }
  return request<SurveyAnswerRecord[]>({ url: PET.GET_MY_ANSWER, data })
}

interface Finished {
  projectId: string
  answer: GivenAnswers
  startTime: number
  /** The browser's own name for itself, where the survey wants it. */
  agent?: string
}

/** Keeps the answers as a new record; `answerId` names it. */
export async function saveAnswer({ projectId, answer, startTime, agent = '' }: Finished, token = '') {
  const { system, platform, model } = systemInfo()
  const data: SurveyAnswer = {
    token: token || (await currentToken()),
    projectId,
    answer,
    metaInfo: {
      clientInfo: {
        agent,
        browser: settings.surveyClient,
        platformVersion: system,
        browserVersion: '',
        platform,
        remoteIp: '',
        region: '',
        deviceType: model,
        cookie: '',
      },
      answerInfo: { startTime, endTime: Date.now() },
    },
  }
  return request<SurveyAnswerRecord>({ url: PET.SAVE_ANSWER, method: 'POST', data })
}

async function evaluate<Result>(endpoint: string, surveyId: Id, answerId: Id, token: string) {
  const query = { surveyId, answerId, token: token || (await currentToken()) }
  return request<Result>({ url: fillPath(endpoint, query), timeout: PATIENCE })
}

/** Which animals suit whoever gave these answers. */
export const getAiAdvice = (surveyId: Id, answerId: Id, token = '') =>
  evaluate<{ advice?: PetAdvice[] }>(PET.GET_AI_ADVICE, surveyId, answerId, token)

/** Which animal whoever gave these answers is; `normalizeResult` reads it. */
export const getPetPersonality = (surveyId: Id, answerId: Id, token = '') =>
  evaluate<unknown>(PET.GET_PET_PERSONALITY, surveyId, answerId, token)
