import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import PersonalityPage from './PersonalityPage.vue'
import PetChoicePage from './PetChoicePage.vue'

const SURVEY = {
  id: 7,
  description: '嗨',
  children: [
    {
      id: 1,
      title: '一',
      type: 'Radio',
      children: [
        { id: 11, title: '甲' },
        { id: 12, title: '乙' },
      ],
    },
    {
      id: 2,
      title: '二',
      type: 'Checkbox',
      children: [
        { id: 21, title: '丙' },
        { id: 22, title: '丁' },
        { id: 23, title: '戊' },
      ],
    },
    {
      id: 3,
      title: '三',
      type: 'FillBlank',
      children: [
        { id: 31, title: '名字' },
        { id: 32, title: '其他' },
      ],
    },
  ],
}
const PATH = '/app-api/pet/pet'
const LOAD = { [`GET ${PATH}/loadProject`]: { code: 0, data: { survey: SURVEY } } }

const { setTimeout: wait } = window
beforeEach(() => {
  // Timers run ten times as fast.
  vi.stubGlobal('setTimeout', (callback: () => void, milliseconds = 0, ...args: never[]) =>
    wait(callback, milliseconds / 10, ...args),
  )
  localStorage.setItem('is_logged_in', 'true')
  localStorage.setItem('access_token', '"first"')
})
afterEach(() => void vi.unstubAllGlobals())

const expectText = (text: string | RegExp) => expect.poll(() => document.body.textContent).toMatch(text)
const tapWhenReady = (name: string) => vi.waitFor(() => tapButton(name))
const findRequests = (calls: RecordedRequest[], path: string) => calls.filter((call) => call.path === `${PATH}/${path}`)

/** Answers all three questions. `letters` are the letters before the answers, which only the personality quiz has. */
async function answerAll(letters = ['', '', '']) {
  const [a, b, c] = letters
  // Two quick taps: the second one still belongs to the first question and must be ignored.
  await tapWhenReady(`${a}甲`)
  await tapButton(`${b}乙`)
  await tapWhenReady(`${b}丁`)
  await tapButton(`${a}丙`)
  await tapButton(`${b}丁`)
  await tapButton(`${c}戊`)
  await tapButton('下一步')
  await vi.waitFor(() => {
    const field = document.querySelector<HTMLInputElement>('[placeholder="其他"]')!
    field.value = '😺'
    field.dispatchEvent(new Event('input'))
  })
  await tapButton('下一题')
}

test('keeps the answers after an error, and only repeats the failed request', async () => {
  const reply = { save: { code: 1004, msg: '请稍等' } as object, advice: new Error() as object }
  const calls = stubBackend({
    ...LOAD,
    [`GET ${PATH}/getMyAnswerForProject`]: { code: 0, data: [{ answerId: 5 }, { answerId: 4 }] },
    [`POST ${PATH}/saveAnswer`]: () => reply.save,
    [`GET ${PATH}/getAiAdvice`]: () => reply.advice,
  })
  mountPage(PetChoicePage)
  await answerAll()
  await expectText('提交失败，请重试')
  expect(findRequests(calls, 'loadProject')[0]!.query).toEqual({ projectId: 'omjgxG', answerId: '5', token: 'first' })
  expect(findRequests(calls, 'saveAnswer')[0]!.body).toMatchObject({ answer: { 1: 11, 2: [21, 23], 32: '😺' } })

  // The user's token was renewed in the meantime.
  localStorage.setItem('access_token', '"a&b=c"')
  reply.save = { code: 0, data: { answerId: 9 } }
  await tapWhenReady('重试')
  await expectText('推荐服务暂时不可用，请稍后再试')
  reply.advice = { code: 0, data: { advice: [{ name: '猫' }, {}, {}, { score: 0 }] } }
  await tapWhenReady('重试')
  await expectText(/为您推荐.*猫.*95.*未知宠物.*90.*80/)
  expect(findRequests(calls, 'saveAnswer')).toHaveLength(2)
  expect(findRequests(calls, 'getAiAdvice').at(-1)!.query).toEqual({ surveyId: '7', answerId: '9', token: 'a&b=c' })
})

test('shows the first card again after the last one, and ignores short swipes', async () => {
  stubBackend({
    ...LOAD,
    [`POST ${PATH}/saveAnswer`]: { code: 0, data: { answerId: 9 } },
    [`GET ${PATH}/getAiAdvice`]: { code: 0, data: { advice: [{ name: '猫' }, { name: '狗' }, { name: '兔' }] } },
  })
  mountPage(PetChoicePage)
  await answerAll()
  await expectText('为您推荐')
  const top = () => document.querySelector<HTMLElement>('article:not([inert])')!
  function swipe(by: number) {
    const at = (type: string, clientX: number) => new PointerEvent(type, { clientX, clientY: 0, pointerId: 1 })
    top().setPointerCapture = () => {}
    for (const event of [at('pointerdown', 200), at('pointermove', 200 + by), at('pointerup', 200 + by)])
      top().dispatchEvent(event)
    return expect.poll(() => top().querySelector('h3')!.textContent)
  }
  await swipe(-100).toBe('猫')
  await swipe(-101).toBe('狗')
  await swipe(101).toBe('猫')
  await swipe(101).toBe('兔')
  await swipe(-101).toBe('猫')
})

test('stops the current message and removes the answers when the user restarts the quiz', async () => {
  const calls = stubBackend(LOAD)
  mountPage(PersonalityPage)
  await tapWhenReady('A 甲')
  await tapButton('重新开始')
  // The assistant was about to ask the second question, which must not appear after the restart.
  const messages = new Set<string>()
  const listener = new MutationObserver(() => messages.add(document.querySelector('.talk .spoken')?.textContent ?? ''))
  listener.observe(document.body, { subtree: true, childList: true, characterData: true })
  await vi.waitUntil(() => document.querySelector('.answers'))
  listener.disconnect()
  expect([...messages]).toEqual(['嗨', '一'])
  expect(document.querySelector('.chosen')).toBeNull()
  expect(document.body.textContent).toContain('第 1 / 3 题')
  expect(calls).toHaveLength(1)
})

test('shows a result that arrives after a restart, unless the user has already given new answers', async () => {
  let send = (_: unknown) => {}
  stubBackend({
    ...LOAD,
    [`POST ${PATH}/saveAnswer`]: { code: 0, data: { answerId: 9 } },
    [`GET ${PATH}/get-pet-personality`]: () => new Promise((resolve) => (send = resolve)),
  })
  mountPage(PersonalityPage)
  await answerAll(['A ', 'B ', 'C '])
  await expectText('生成结果...')
  await tapButton('重新开始')
  send({ code: 0, data: '你很安静。' })
  await expectText(/专属性格宠物.*灵魂匹配已完成.*你很安静。/)
  expect(simulatedPhone.getShareCard()?.title).toBe('我的 PBTI 结果是：专属性格宠物')

  await tapButton('重新测试')
  await answerAll(['A ', 'B ', 'C '])
  await expectText('生成结果...')
  await tapButton('重新开始')
  await tapWhenReady('A 甲')
  send({ code: 0, data: '你很安静。' })
  await expectText('丙')
  expect(document.body.textContent).not.toContain('你很安静。')
})
