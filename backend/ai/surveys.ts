import type { FastifyRequest } from 'fastify'
import type { GivenAnswers } from '../../app/data/ai/survey'
import { PET } from '../../app/services/endpoints/pets'
import { type Area, NOT_POSSIBLE, ok, refuse } from '../core/area'
import { defineTable } from '../core/store'
import { sessionsOf } from '../users/sessions'
import { personality } from './personality'
import { petChoice } from './pet-choice'
import type { Questionnaire } from './questionnaire'
import { countWriting } from '../users/writing-limit'

const PROJECTS: Record<string, Questionnaire> = { omjgxG: petChoice, lZE88D: personality }

interface AnswerRecord {
  id: number
  userId: number
  projectId: string
  answer: GivenAnswers
}
const ANSWERS = defineTable<AnswerRecord>('survey-answers')

/** The questionnaires: what is asked, what users have answered, and what follows from it. */
export const surveys: Area = ({ api, store }) => {
  const answers = store.open(ANSWERS)
  const sessions = sessionsOf(store)

  const projectOf = (id: string) => PROJECTS[id] ?? refuse(NOT_POSSIBLE, '没有找到这份问卷')

  /** The survey service stands behind the backend and looks at the user's token once more. */
  const answered =
    <Data>(answer: (request: FastifyRequest) => Data) =>
    async (request: FastifyRequest) => {
      const { user, input } = request
      if (sessions.userOf(input.text('token'))?.id !== user.id) refuse(NOT_POSSIBLE, '登录信息已更新，请重试')
      return ok(await answer(request))
    }

  api.get(
    PET.LOAD_PROJECT,
    answered(({ input }) => ({ survey: projectOf(input.text('projectId')).survey })),
  )

  api.get(
    PET.GET_MY_ANSWER,
    answered(({ user, input }) => {
      const mine = answers.where('userId', user.id).filter(({ projectId }) => input.takes('projectId', projectId))
      return mine.reverse().map(({ id }) => ({ answerId: id }))
    }),
  )

  api.post(
    PET.SAVE_ANSWER,
    answered(({ user, input }) => {
      const projectId = input.text('projectId')
      projectOf(projectId)
      const answer = input.all.answer as GivenAnswers
      if (Object.prototype.toString.call(answer) !== '[object Object]') refuse(400, '答案格式不正确')
      countWriting(store, user.id, JSON.stringify(answer))
      return { answerId: answers.add({ userId: user.id, projectId, answer }).id }
    }),
  )

  const evaluateBy = (project: Questionnaire) =>
    answered(({ user, input }) => {
      const found = answers.get(input.text('answerId'))
      const isTheirs = found?.userId === user.id && PROJECTS[found.projectId] === project
      return isTheirs ? project.evaluate(found.answer) : refuse(NOT_POSSIBLE, '没有找到这份答案')
    })
  api.get(PET.GET_AI_ADVICE, evaluateBy(petChoice))
  api.get(PET.GET_PET_PERSONALITY, evaluateBy(personality))
}
