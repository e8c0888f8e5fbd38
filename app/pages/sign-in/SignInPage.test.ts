import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearAuthStorage, isLoggedIn } from '../../services/session'
import { overlays } from '../../shell/overlays'
import { addNavigationGuard } from '../../shell/page-stack'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, unmountAll } from '../../testing/mount'
import SignInPage from './SignInPage.vue'

const AUTH = '/app-api/member/auth'
const AGREEMENT = '/app-api/member/app/agreement'
const LOGIN = { userId: 7, accessToken: 'access', refreshToken: 'refresh', expiresTime: Date.now() + 9e6 }
const REPLIES = {
  [`POST ${AUTH}/send-sms-code`]: { code: 0 },
  [`POST ${AUTH}/sms-login`]: { code: 0, data: LOGIN },
  [`POST ${AUTH}/social-login-and-bind`]: { code: 0 },
  [`GET ${AGREEMENT}/latest`]: ({ query }: RecordedRequest) => ({ code: 0, data: { id: query.type } }),
  [`POST ${AGREEMENT}/consent`]: { code: 0 },
}

const navigations: string[] = []
addNavigationGuard((type, url) => {
  navigations.push(`${type} ${url}`)
  // Blocks all navigation except to this page, which doesn't exist, so that opening it fails.
  return url === '/nowhere'
})

const advanceTime = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)
const expectText = (text: string) => expect.poll(() => document.body.textContent).toContain(text)
/**
 * Finds an input field by its label. While a screen slides in, the previous one still exists, so the last match counts.
 */
const findField = (name: string) => [...document.querySelectorAll<HTMLInputElement>(`[aria-label="${name}"]`)].at(-1)!

async function openPage(query = '', answers: Record<string, unknown> = {}) {
  const calls = stubBackend({ ...REPLIES, ...answers })
  const { page } = mountPage(SignInPage, `/pages/login/login${query}`)
  await vi.waitFor(() => expect(page.isShown).toBe(true))
  return { page, calls, getSentPaths: () => calls.map(({ path }) => path.split('/').at(-1)) }
}
async function enterText(name: string, text: string) {
  findField(name).value = text
  findField(name).dispatchEvent(new Event('input'))
  await advanceTime()
}
async function tap(name: string) {
  const buttons = [...document.querySelectorAll<HTMLElement>('button, [type=checkbox]')]
  buttons.findLast((button) => (button.ariaLabel ?? button.textContent!.trim()) === name)!.click()
  await advanceTime()
}
const tickAgreement = () => tap('')
async function signIn() {
  await tickAgreement()
  await enterText('手机号', '13800000001')
  await enterText('验证码', '1234')
  await tap('登录')
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  navigations.length = 0
  Object.assign(simulatedPhone, { platform: 'android', wechat: { installed: true, code: 'grant', error: '' } })
})
afterEach(async () => {
  unmountAll()
  clearAuthStorage()
  await advanceTime(60_000)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['sent', { code: 0 }, '验证码已发送', '60秒后重试'],
  ['refused with a toast', { code: 400, msg: '号码停用' }, '号码停用', '获取验证码'],
  ['refused', { code: 1004, msg: '今天不能再发' }, '今天不能再发', '获取验证码'],
  ['a dead network', new Error(), '获取验证码失败，请重试', '获取验证码'],
])('requests one SMS code after two quick taps: %s', async (_, answer, toast, button) => {
  const { getSentPaths } = await openPage('', { [`POST ${AUTH}/send-sms-code`]: answer })
  await enterText('手机号', '13800000001')
  await enterText('验证码', '1234')
  void tap('获取验证码')
  await tap('获取验证码')
  await expect.poll(() => overlays.toast?.title).toBe(toast)
  await expectText(button)
  // The field is emptied for the new code.
  expect(findField('验证码').value).toBe(button === '获取验证码' ? '1234' : '')
  expect(getSentPaths()).toEqual(['send-sms-code'])
})

test('explains invalid input and sends nothing', async () => {
  const { getSentPaths } = await openPage()
  const steps: [act: () => Promise<void>, toast: string][] = [
    [async () => {}, '请先阅读并同意《隐私政策》和《用户协议》'],
    [tickAgreement, '请输入正确的11位手机号'],
    [() => enterText('手机号', '17000000001'), '手机号格式不正确或号段无效'],
    [() => enterText('手机号', '138000000019'), '请输入4位验证码'],
  ]
  for (const [act, toast] of steps) {
    await act()
    if (!document.body.textContent!.includes(toast)) await tap('登录')
    await expectText(toast)
  }
  expect(findField('手机号').value).toBe('13800000001')
  expect(getSentPaths()).toEqual([])
})

test.each([
  ['', ['reLaunch /pages/index/index']],
  ['?redirect=%2Fpages%2Fprofile%2Fprofile', ['switchTab /pages/profile/profile']],
  ['?redirect=%2Fa%2Fb%3Fc%3D1&shareCode=x%26y', ['redirectTo /a/b?c=1&shareCode=x%26y']],
  ['?shareCode=x', ['redirectTo /pagesB/user/family/family?shareCode=x']],
  ['?redirect=%2Fnowhere', ['redirectTo /nowhere', 'reLaunch /pages/index/index']],
])('opens the right page after signing in with the query "%s"', async (query, expected) => {
  simulatedPhone.platform = 'harmonyos'
  const { calls, getSentPaths } = await openPage(query)
  await signIn()
  await expectText('登录成功')
  await expect.poll(getSentPaths).toEqual(['sms-login', 'latest', 'consent', 'latest', 'consent'])
  expect(calls[2].query).toEqual({ agreementId: 'user_agreement', deviceType: '鸿蒙' })
  expect(calls[3].headers.authorization).toBeUndefined()
  expect(navigations).toEqual([])
  await advanceTime(800)
  expect(navigations).toEqual(expected)
})

test('signs in without waiting for the agreements, and opens no page if the user has left', async () => {
  const { page, getSentPaths } = await openPage('', { [`GET ${AGREEMENT}/latest`]: () => new Promise(() => {}) })
  await signIn()
  await expectText('登录成功')
  expect(getSentPaths()).toEqual(['sms-login', 'latest'])
  for (const hook of page.hooks.onUnload) hook()
  await advanceTime(800)
  expect(navigations).toEqual([])
})

test('explains why a sign-in was refused, and keeps the input', async () => {
  await openPage('', { [`POST ${AUTH}/sms-login`]: { code: 1004, msg: '验证码不正确' } })
  await signIn()
  await expectText('验证码不正确')
  expect(findField('验证码').value).toBe('1234')
  expect(isLoggedIn()).toBe(false)
})

const BINDING = '您的微信尚未绑定账号'
test.each<[string, object, unknown, string]>([
  ['cancelled', { error: 'fail cancel' }, null, ''],
  ['denied', { error: 'auth denied' }, null, '微信授权被拒绝'],
  ['another failure', { error: 'busy' }, null, '微信授权失败: busy'],
  ['no WeChat', { installed: false }, null, '当前设备未安装微信或微信版本过低'],
  ['a known account', {}, { code: 0, data: LOGIN }, '登录成功'],
  ['a new account', {}, { code: 0, data: { openId: 'me' } }, BINDING],
  ['WeChat not available', {}, { code: 1002018000, msg: '社交' }, '微信登录暂时不可用，请使用手机号登录'],
  ['refused', {}, { code: 1004, msg: '账号已冻结' }, '账号已冻结'],
  ['a dead network', {}, new Error(), '微信授权失败，请重试'],
])('signs in with WeChat: %s', async (_, wechat, answer, text) => {
  Object.assign(simulatedPhone.wechat, wechat)
  await openPage('', { [`POST ${AUTH}/social-login-for-bind`]: answer })
  await tickAgreement()
  await tap('微信登录')
  await expectText(text)
  expect(document.querySelectorAll('[role=alert]')).toHaveLength(text && text !== BINDING ? 1 : 0)
})

test('binds a new WeChat account before signing in, and needs no second SMS code after an error', async () => {
  let answer: object = { code: 400, msg: '稍后再试' }
  const { calls, getSentPaths } = await openPage('', {
    [`POST ${AUTH}/social-login-for-bind`]: { code: 0, data: { openId: 'me' } },
    [`POST ${AUTH}/social-login-and-bind`]: () => answer,
  })
  await tickAgreement()
  await tap('微信登录')
  await expectText(BINDING)
  await enterText('手机号', '13800000001')
  await enterText('验证码', '1234')
  await tap('绑定并登录')
  await expectText('绑定失败，请重试')
  expect(isLoggedIn()).toBe(false)
  answer = { code: 0 }
  await tap('绑定并登录')
  await expectText('登录成功')
  expect(isLoggedIn()).toBe(true)
  expect(getSentPaths().slice(0, 4)).toEqual([
    'social-login-for-bind',
    'sms-login',
    'social-login-and-bind',
    'social-login-and-bind',
  ])
  expect(calls[3].body).toMatchObject({ type: 32, code: 'grant', openId: 'me', userId: 7 })
  expect(calls[3].headers).toMatchObject({ authorization: 'Bearer access' })
  expect(calls[3].headers).not.toHaveProperty('x-access-token')
})
