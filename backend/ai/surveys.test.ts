import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { AnswersByQuestion, PetAdvice, SurveyQuestion } from '../../app/data/ai/survey'
import { startBackend } from '../testing'

let backend: Awaited<ReturnType<typeof startBackend>>
let token: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
  token = (await backend.signIn('13800000001')).accessToken
})
afterAll(() => backend.stop())

const request = (path: string, query: Record<string, string>, as = token) =>
  backend.call(`/app-api/pet/pet/${path}?${new URLSearchParams({ token: as, ...query })}`, { token: as })
const getQuestions = async (projectId: string): Promise<SurveyQuestion[]> =>
  (await request('loadProject', { projectId, answerId: '' })).data.survey.children

/** Answers each question with the choice that has one of these texts, or else with the first choice. */
const createAnswers = (questions: SurveyQuestion[], ...texts: string[]): AnswersByQuestion =>
  Object.fromEntries(
    questions
      .filter(({ type }) => type !== 'FillBlank')
      .map(({ id, type, children }) => {
        const chosen = children.filter(({ title }) => texts.includes(title)).map((choice) => choice.id)
        const ids = chosen.length ? chosen : [children[0]!.id]
        return [id, type === 'Radio' ? ids[0]! : ids]
      }),
  )

async function evaluate(path: string, projectId: string, answer: AnswersByQuestion) {
  const saved = await backend.call('/app-api/pet/pet/saveAnswer', { token, body: { token, projectId, answer } })
  return (await request(path, { surveyId: projectId, answerId: String(saved.data.answerId) })).data
}

test('recommends different animals for different answers, with matching reasons', async () => {
  const questions = await getQuestions('omjgxG')
  const getAdvice = async (...texts: string[]): Promise<PetAdvice[]> =>
    (await evaluate('getAiAdvice', 'omjgxG', createAnswers(questions, ...texts))).advice

  const quietAdvice = await getAdvice('合租的一个房间', '十来分钟', '一百元以内', '安安静静地看着它')
  const activeAdvice = await getAdvice(
    '带院子的房子',
    '几乎整天在家',
    '只要它好就行',
    '家里一直有动物',
    '一起出门跑跑',
    '都能接受',
  )
  const names = (advice: PetAdvice[]) => advice.map(({ name }) => name!)
  expect(names(quietAdvice)).toContain('斗鱼')
  expect(names(activeAdvice)[0]).toMatch(/犬|柯基/)
  expect(quietAdvice[0]!.reason).toContain('「安安静静地看着它」')
  expect(activeAdvice[0]!.reason).toContain('「一起出门跑跑」')
  for (const { varietyId, name } of [...quietAdvice, ...activeAdvice]) {
    const { data } = await request('../variety/page', { name: name! })
    expect(data.list.map((breed: { id: number }) => breed.id)).toContain(varietyId)
  }
})

test('can return each animal as a personality, and changes only one score with each question', async () => {
  const questions = await getQuestions('lZE88D')
  const foundAnimals = new Set<string>()
  // Creates numbers that look random but are the same in each run.
  let step = 1
  const getRandomIndex = (count: number) => (step = (step * 48271) % 2147483647) % count
  for (let i = 0; i < 150; i++) {
    const answer = Object.fromEntries(
      questions.map(({ id, children }) => [id, children[getRandomIndex(children.length)]!.id]),
    )
    foundAnimals.add((await evaluate('get-pet-personality', 'lZE88D', answer)).pet.petName)
  }
  expect(foundAnimals.size).toBe(12)

  const [first] = questions
  const getScores = async (choiceIndex: number) => {
    const answer = { ...createAnswers(questions), [first!.id]: first!.children[choiceIndex]!.id }
    return (await evaluate('get-pet-personality', 'lZE88D', answer)).dimensionScores
  }
  const [firstScores, secondScores] = [await getScores(1), await getScores(2)]
  expect(Object.keys(firstScores)).toHaveLength(15)
  expect(Object.keys(firstScores).filter((code) => firstScores[code] !== secondScores[code])).toEqual(['S1'])
})

test('shows answers only to their author, and refuses a token that was renewed', async () => {
  const { accessToken, refreshToken } = await backend.signIn('13800000002')
  const answer = createAnswers(await getQuestions('omjgxG'))
  const { data } = await backend.call('/app-api/pet/pet/saveAnswer', {
    token,
    body: { token, projectId: 'omjgxG', answer },
  })
  const query = { surveyId: 'pet-choice', answerId: String(data.answerId) }
  expect((await request('getAiAdvice', query, accessToken)).code).not.toBe(0)
  expect((await request('getMyAnswerForProject', { projectId: 'omjgxG' }, accessToken)).data).toEqual([])
  expect((await request('getMyAnswerForProject', { projectId: 'omjgxG' })).data[0]).toEqual(data)

  const renewed = await backend.call(`/app-api/member/auth/refresh-token?refreshToken=${refreshToken}`, { body: {} })
  const stale = await backend.call(`/app-api/pet/pet/loadProject?projectId=omjgxG&token=${accessToken}`, {
    token: renewed.data.accessToken,
  })
  expect(stale.code).not.toBe(0)
})
