import { afterEach, expect, test, vi } from 'vitest'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import { isCloseRequest } from './messages'
import PetRecognitionPage from './PetRecognitionPage.vue'

afterEach(() => {
  vi.unstubAllGlobals()
  simulatedPhone.statusBar = 0
})

const TOKEN = 'GET /app-api/iot/ai/coze/get-access-token'
const findFrame = () => vi.waitUntil(() => document.querySelector('iframe'))

test('shows an error without a token, and passes the user to the chat after trying again', async () => {
  simulatedPhone.statusBar = 24
  localStorage.setItem('user_id', '7')
  localStorage.setItem('user_info', JSON.stringify({ nickname: '小林 & 可乐 #1 50%', avatar: '/a b.png' }))
  let reply: object = new Error()
  stubBackend({ [TOKEN]: () => reply })
  mountPage(PetRecognitionPage)
  await expect.poll(() => document.body.textContent).toContain('宠物识别暂时不可用')
  reply = { code: 0, data: null }
  await tapButton('重试')
  await expect.poll(() => document.body.textContent).toContain('宠物识别暂时不可用')
  reply = { code: 0, data: ' secret\n' }
  await tapButton('重试')

  const { src, sandbox, referrerPolicy } = await findFrame()
  expect([...new URL(src).searchParams]).toEqual([
    ['token', 'secret'],
    ['botId', expect.stringMatching(/^\d+$/)],
    ['avatar', '/a b.png'],
    ['nickname', '小林 & 可乐 #1 50%'],
    ['userId', '7'],
    ['statusBarH', '84'],
  ])
  // The script in the iframe must not be able to read the user's tokens.
  expect(sandbox.contains('allow-same-origin')).toBe(false)
  expect(referrerPolicy).toBe('no-referrer')
})

test('closes only when the page in the iframe asks for it', async () => {
  stubBackend({ [TOKEN]: { code: 0, data: 'secret' } })
  const { page } = mountPage(PetRecognitionPage)
  const source = (await findFrame()).contentWindow
  const data = { data: [{ action: 'navigateBack' }] }
  window.dispatchEvent(new MessageEvent('message', { data, source: window }))
  expect(page.isClosed).toBe(false)
  window.dispatchEvent(new MessageEvent('message', { data, source }))
  await expect.poll(() => page.isClosed).toBe(true)
})

test.each<[unknown, boolean]>([
  [{ action: 'navigateBack' }, true],
  [['x', null, { data: { action: 'navigateBack' } }], true],
  [[{ action: 'other' }, { data: 'navigateBack' }], false],
  [undefined, false],
])('recognises whether %j asks to close the page', (postedData, shouldClose) =>
  expect(isCloseRequest(postedData)).toBe(shouldClose),
)
