import type { FastifyRequest } from 'fastify'
import type { AnswersByQuestion } from '../../app/data/ai/survey'
import { PET } from '../../app/services/endpoints/pets'
import { type RouteModule, NOT_POSSIBLE, ok, refuse } from '../core/routes'
import { defineTable } from '../core/store'
import { createSessions } from '../users/sessions'
import { personality } from './personality'
import { petChoice } from './pet-choice'
import type { Questionnaire } from './questionnaire'
import { enforceWritingLimit } from '../users/writing-limit'

const QUESTIONNAIRES: Record<string, Questionnaire> = { omjgxG: petChoice, lZE88D: personality }

interface AnswerRecord {
  id: number
  userId: number
  projectId: string
  answer: AnswersByQuestion
}
const ANSWERS = defineTable<AnswerRecord>('survey-answers')

/** Routes for questionnaires, the answers of users, and the results. */
export const surveys: RouteModule = ({ api, store }) => {
  const answers = store.open(ANSWERS)
  const sessions = createSessions(store)

  const requireQuestionnaire = (id: string) => QUESTIONNAIRES[id] ?? refuse(NOT_POSSIBLE, '没有找到这份问卷')

  /**
   * Creates a route handler that also checks the token in the parameters. The real survey service is separate from the
   * backend and checks it again.
   */
  const createSurveyHandler =
    <Data>(getData: (request: FastifyRequest) => Data) =>
    async (request: FastifyRequest) => {
      const { user, input } = request
      if (sessions.findUser(input.text('token'))?.id !== user.id) refuse(NOT_POSSIBLE, '登录信息已更新，请重试')
      return ok(await getData(request))
    }

  api.get(
    PET.LOAD_PROJECT,
    createSurveyHandler(({ input }) => ({ survey: requireQuestionnaire(input.text('projectId')).survey })),
  )

  function getOwnAnswerIds({ user, input }: FastifyRequest) {
    const userAnswers = answers
      .where('userId', user.id)
      .filter(({ projectId }) => input.matchesFilter('projectId', projectId))
    return userAnswers.reverse().map(({ id }) => ({ answerId: id }))
  }
  api.get(PET.GET_MY_ANSWER, createSurveyHandler(getOwnAnswerIds))

  function saveAnswers({ user, input }: FastifyRequest) {
    const projectId = input.text('projectId')
    requireQuestionnaire(projectId)
    const answer = input.fields.answer as AnswersByQuestion
    if (Object.prototype.toString.call(answer) !== '[object Object]') refuse(400, '答案格式不正确')
    enforceWritingLimit(store, user.id, JSON.stringify(answer))
    return { answerId: answers.add({ userId: user.id, projectId, answer }).id }
  }
  api.post(PET.SAVE_ANSWER, createSurveyHandler(saveAnswers))

  function evaluateSavedAnswers(questionnaire: Questionnaire, { user, input }: FastifyRequest) {
    const savedAnswer = answers.get(input.text('answerId'))
    const isOwnAnswer = savedAnswer?.userId === user.id && QUESTIONNAIRES[savedAnswer.projectId] === questionnaire
    return isOwnAnswer ? questionnaire.evaluateAnswers(savedAnswer.answer) : refuse(NOT_POSSIBLE, '没有找到这份答案')
  }
  api.get(
    PET.GET_AI_ADVICE,
    createSurveyHandler((request) => evaluateSavedAnswers(petChoice, request)),
  )
  api.get(
    PET.GET_PET_PERSONALITY,
    createSurveyHandler((request) => evaluateSavedAnswers(personality, request)),
  )
}
