import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { GivenAnswers, PetAdvice, SurveyQuestion } from '../../app/data/ai/survey'
import { startBackend } from '../testing'

let backend: Awaited<ReturnType<typeof startBackend>>
let token: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
  token = (await backend.signIn('13800000001')).accessToken
})
afterAll(() => backend.stop())

const ask = (path: string, query: Record<string, string>, as = token) =>
  backend.call(`/app-api/pet/pet/${path}?${new URLSearchParams({ token: as, ...query })}`, { token: as })
const questionsOf = async (projectId: string): Promise<SurveyQuestion[]> =>
  (await ask('loadProject', { projectId, answerId: '' })).data.survey.children

/** Chooses by the choices' texts; where none fits, the first one. */
const answerWith = (questions: SurveyQuestion[], ...texts: string[]): GivenAnswers =>
  Object.fromEntries(
    questions
      .filter(({ type }) => type !== 'FillBlank')
      .map(({ id, type, children }) => {
        const chosen = children.filter(({ title }) => texts.includes(title)).map((one) => one.id)
        const ids = chosen.length ? chosen : [children[0]!.id]
        return [id, type === 'Radio' ? ids[0]! : ids]
      }),
  )

async function evaluate(path: string, projectId: string, answer: GivenAnswers) {
  const saved = await backend.call('/app-api/pet/pet/saveAnswer', { token, body: { token, projectId, answer } })
  return (await ask(path, { surveyId: projectId, answerId: String(saved.data.answerId) })).data
}

test('who lives differently is advised differently, for reasons of their own', async () => {
  const questions = await questionsOf('omjgxG')
  const advise = async (...texts: string[]): Promise<PetAdvice[]> =>
    (await evaluate('getAiAdvice', 'omjgxG', answerWith(questions, ...texts))).advice

  const calm = await advise('合租的一个房间', '十来分钟', '一百元以内', '安安静静地看着它')
  const lively = await advise(
    '带院子的房子',
    '几乎整天在家',
    '只要它好就行',
    '家里一直有动物',
    '一起出门跑跑',
    '都能接受',
  )
  const names = (advice: PetAdvice[]) => advice.map(({ name }) => name!)
  expect(names(calm)).toContain('斗鱼')
  expect(names(lively)[0]).toMatch(/犬|柯基/)
  expect(calm[0]!.reason).toContain('「安安静静地看着它」')
  expect(lively[0]!.reason).toContain('「一起出门跑跑」')
  for (const { varietyId, name } of [...calm, ...lively]) {
    const { data } = await ask('../variety/page', { name: name! })
    expect(data.list.map((one: { id: number }) => one.id)).toContain(varietyId)
  }
})

test('each animal can be somebody, and each question counts for one side of them', async () => {
  const questions = await questionsOf('lZE88D')
  const met = new Set<string>()
  // A walk through answers that looks random and is the same each time.
  let step = 1
  const next = (count: number) => (step = (step * 48271) % 2147483647) % count
  for (let i = 0; i < 150; i++) {
    const answer = Object.fromEntries(questions.map(({ id, children }) => [id, children[next(children.length)]!.id]))
    met.add((await evaluate('get-pet-personality', 'lZE88D', answer)).pet.petName)
  }
  expect(met.size).toBe(12)

  const [first] = questions
  const scoresOf = async (place: number) => {
    const answer = { ...answerWith(questions), [first!.id]: first!.children[place]!.id }
    return (await evaluate('get-pet-personality', 'lZE88D', answer)).dimensionScores
  }
  const [some, others] = [await scoresOf(1), await scoresOf(2)]
  expect(Object.keys(some)).toHaveLength(15)
  expect(Object.keys(some).filter((code) => some[code] !== others[code])).toEqual(['S1'])
})

test('answers belong to whoever gave them, and a token that was renewed opens nothing', async () => {
  const { accessToken, refreshToken } = await backend.signIn('13800000002')
  const answer = answerWith(await questionsOf('omjgxG'))
  const { data } = await backend.call('/app-api/pet/pet/saveAnswer', {
    token,
    body: { token, projectId: 'omjgxG', answer },
  })
  const query = { surveyId: 'pet-choice', answerId: String(data.answerId) }
  expect((await ask('getAiAdvice', query, accessToken)).code).not.toBe(0)
  expect((await ask('getMyAnswerForProject', { projectId: 'omjgxG' }, accessToken)).data).toEqual([])
  expect((await ask('getMyAnswerForProject', { projectId: 'omjgxG' })).data[0]).toEqual(data)

  const renewed = await backend.call(`/app-api/member/auth/refresh-token?refreshToken=${refreshToken}`, { body: {} })
  const stale = await backend.call(`/app-api/pet/pet/loadProject?projectId=omjgxG&token=${accessToken}`, {
    token: renewed.data.accessToken,
  })
  expect(stale.code).not.toBe(0)
})
