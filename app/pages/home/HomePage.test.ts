import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { updateSpaceInLists } from '../../data/spaces/home-cards'
import type { SpaceRecord } from '../../data/spaces/space'
import { saveSignInConsent } from '../../data/users/agreement'
import { clearAuthStorage, saveLoginData } from '../../services/session'
import { topPage } from '../../shell/page-stack'
import { simulatedPhone } from '../../shell/simulated-phone'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import HomePage from './HomePage.vue'
import { formatGreeting } from './greeting'

const SPACES = 'GET /app-api/pet/space/page'
const USER = 'GET /app-api/member/user/get'
const CHECK = 'GET /app-api/member/app/agreement/check'
const never = () => new Promise(() => {})

const reading = { property: 'temp', propertyName: '水温', value: 25.6, unit: '℃' }
const space = (id: number, more: Partial<SpaceRecord> = {}) =>
  ({
    id,
    name: `空间${id}`,
    spaceImag: '',
    isFavorite: 0,
    isInvited: false,
    topicProp: [reading],
    ...more,
  }) as SpaceRecord
const page = (...list: SpaceRecord[]) => ({ code: 0, data: { list, total: list.length } })

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  storage.set('hasShowGuide', '1')
  saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' })
})
afterEach(() => {
  vi.useRealTimers()
  clearAuthStorage()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function open() {
  const { host } = mountPage(HomePage)
  await vi.waitFor(() => expect(host.querySelector('.home')).toBeTruthy())
  const getCurrentName = () => host.querySelector('.pager .page:not([inert]) h3')?.textContent
  const pressKey = (key: string) =>
    host.querySelector('.pager')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  return { host, getCurrentName, pressKey }
}
const hideAndShowApp = () => {
  simulatedPhone.hideApp()
  simulatedPhone.showApp()
}

test.each([
  [5, '该睡了'],
  [6, '早上好'],
  [11, '中午好'],
  [14, '下午好'],
  [18, '晚上好'],
  [22, '该睡了'],
])('at %i o’clock the greeting is %s', (hour, word) => {
  expect(formatGreeting('', hour)).toBe(word)
  expect(formatGreeting('六个字的名字', hour)).toBe(`${word}，六个字的名字`)
  expect(formatGreeting('五个字的名👨‍👩‍👧呀', hour)).toBe(`${word}，五个字的名👨‍👩‍👧...`)
})

test('shows the cached spaces with the latest changes before the backend replies', async () => {
  stubBackend({ [SPACES]: never })
  storage.set(
    'index_spaceList_cache',
    Array.from({ length: 200 }, (_, index) => space(index + 1)),
  )
  const { host, getCurrentName } = await open()
  expect(getCurrentName()).toBe('空间1')
  expect(host.querySelectorAll('.space')).toHaveLength(3)

  updateSpaceInLists('1', { name: '新名字' })
  hideAndShowApp()
  await vi.waitFor(() => expect(getCurrentName()).toBe('新名字'))
})

test('shows favourites first, then spaces with readings, and returns to the first space after the last', async () => {
  const spaces = [space(1), space(2, { isFavorite: 1, topicProp: [] }), space(3, { isFavorite: 1 })]
  stubBackend({ [SPACES]: page(...spaces) })
  const { getCurrentName, pressKey } = await open()
  const seen: unknown[] = []
  for (let i = 0; i < 4; i++) {
    await vi.waitFor(() => expect(getCurrentName()).toBeTruthy())
    seen.push(getCurrentName())
    pressKey('ArrowRight')
    await nextTick()
  }
  expect(seen).toEqual(['空间3', '空间2', '空间1', '空间3'])
})

test('keeps the current space when the order changes', async () => {
  const replies = { [SPACES]: page(space(1), space(2), space(3)) }
  stubBackend(replies)
  const { getCurrentName, pressKey, host } = await open()
  await vi.waitFor(() => expect(getCurrentName()).toBe('空间1'))
  pressKey('ArrowRight')
  replies[SPACES] = page(space(1), space(3), space(2, { isFavorite: 1, name: '新名字' }))
  hideAndShowApp()
  await vi.waitFor(() => expect(getCurrentName()).toBe('新名字'))
  expect(host.querySelector('.dots .current')?.previousElementSibling).toBeNull()
})

test('still offers to add the first space after the network has failed', async () => {
  const replies: Record<string, unknown> = { [SPACES]: page() }
  const calls = stubBackend(replies)
  const { host } = await open()
  await vi.waitFor(() => expect(host.textContent).toContain('还没有添加空间'))
  replies[SPACES] = { code: 500 }
  const previousCount = calls.length
  hideAndShowApp()
  await vi.waitFor(() => expect(calls.slice(previousCount).some(({ path }) => SPACES.endsWith(path))).toBe(true))
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(host.textContent).toContain('还没有添加空间')
})

test('shows and stores no data of the previous user, even if a reply is late', async () => {
  let sendLateReply = (_: unknown) => {}
  const late = new Promise((resolve) => (sendLateReply = resolve))
  const replies: Record<string, unknown> = {
    [USER]: { code: 0, data: { id: 1, nickname: '小林' } },
    [SPACES]: page(space(1, { name: '小林的鱼缸' })),
    'GET /app-api/system/notify-message/get-unread-count': { code: 0, data: 3 },
  }
  stubBackend(replies)
  const { host } = await open()
  await vi.waitFor(() => expect(host.textContent).toMatch(/小林(.|\n)*3(.|\n)*小林的鱼缸/))

  replies[SPACES] = replies[USER] = () => late
  hideAndShowApp()
  clearAuthStorage()
  stubBackend({})
  saveLoginData({ userId: 2, accessToken: 'c', refreshToken: 'd' })
  sendLateReply({ code: 0, data: { nickname: '小林', list: [space(1, { name: '小林的鱼缸' })], total: 1 } })
  await vi.waitFor(() => expect(host.textContent).toContain('空间服务器存在故障请稍后重试'))
  expect(host.textContent).not.toContain('小林')
  expect(host.querySelector('.unread')).toBeNull()
  expect(storage.get('user_info')).toBeUndefined()
  expect(storage.get('index_spaceList_cache')).toBeUndefined()
})

test('signs the user out if the backend rejects their tokens', async () => {
  const refused = { code: 401 }
  stubBackend({ [USER]: refused, 'POST /app-api/member/auth/refresh-token': refused, [SPACES]: page(space(1)) })
  const { host } = await open()
  await vi.waitFor(() => expect(host.textContent).toContain('登录后查看您的宠物空间与智能设备'))
  expect(storage.get('access_token')).toBeUndefined()
  await vi.waitFor(() => expect(topPage()!.route).toBe('pages/login/login'), 3000)
})

test('keeps the agreement dialog open until the backend has stored the consent', async () => {
  const latest = { code: 0, data: { id: 7 } }
  const replies: Record<string, unknown> = {
    [CHECK]: { code: 0, data: false },
    'GET /app-api/member/app/agreement/latest': latest,
    'POST /app-api/member/app/agreement/consent': { code: 1002, msg: '稍后再试' },
  }
  const calls = stubBackend(replies)
  const { host } = await open()
  const agree = () => [...document.querySelectorAll('button')].find((one) => one.textContent === '同意')
  await vi.waitFor(() => expect(agree()).toBeTruthy())
  agree()!.click()
  await vi.waitFor(() => expect(calls.filter(({ path }) => path.endsWith('/consent'))).toHaveLength(2))
  await vi.waitFor(() => expect(agree()).toBeTruthy())
  expect(host.textContent).toContain('协议已更新')

  replies['POST /app-api/member/app/agreement/consent'] = { code: 0, data: true }
  agree()!.click()
  await vi.waitFor(() => expect(agree()).toBeUndefined())
})

test('does not ask again for the consent given at sign-in if its reply was lost', async () => {
  let isLost = true
  let recorded = 0
  const recordedAtCheck: number[] = []
  const calls = stubBackend({
    'GET /app-api/member/app/agreement/latest': { code: 0, data: { id: 7 } },
    'POST /app-api/member/app/agreement/consent': () => (isLost ? new Error() : { code: 0, data: !!++recorded }),
    [CHECK]: () => ({ code: 0, data: !!recordedAtCheck.push(recorded) }),
  })
  saveSignInConsent(1)
  await open()
  await expect.poll(() => calls.filter(({ path }) => path.endsWith('/consent')).length).toBeGreaterThan(1)
  isLost = false
  await expect.poll(() => (hideAndShowApp(), recordedAtCheck)).not.toEqual([])
  expect(recordedAtCheck[0]).toBeGreaterThan(1)
})

test('loads the spaces once a minute while the page is visible', async () => {
  vi.useFakeTimers()
  const calls = stubBackend({ [SPACES]: page(space(1)) })
  const { host } = mountPage(HomePage)
  await vi.advanceTimersByTimeAsync(1000)
  const countRequests = () => calls.filter(({ path }) => path === '/app-api/pet/space/page').length
  const previousCount = countRequests()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(countRequests()).toBe(previousCount + 1)
  simulatedPhone.hideApp()
  await vi.advanceTimersByTimeAsync(300_000)
  expect(countRequests()).toBe(previousCount + 1)
  simulatedPhone.showApp()
  vi.useRealTimers()
  expect(host.textContent).toContain('空间1')
})

test('shows the new user if the sign-in is completed after returning to the page', async () => {
  clearAuthStorage()
  stubBackend({ [SPACES]: page(space(1)), [USER]: { code: 0, data: { id: 1, nickname: '小林' } } })
  const { host } = await open()
  expect(host.textContent).toContain('未登录')
  saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' })
  await vi.waitFor(() => expect(host.textContent).toMatch(/小林(.|\n)*空间1/))
})

test('shows no zeros before the backend has replied', async () => {
  const replies: Record<string, unknown> = { [SPACES]: new Response('', { status: 502 }) }
  stubBackend(replies)
  const { host } = await open()
  const numbers = () => [...host.querySelectorAll('.counters strong')].map((one) => one.textContent)
  await vi.waitFor(() => expect(host.textContent).toContain('点击重试'))
  expect(numbers()).toEqual(['–', '–', '–'])
  replies[SPACES] = page()
  await tapButton('点击重试')
  await vi.waitFor(() => expect(host.textContent).toContain('还没有添加空间'))
  expect(numbers()).toEqual(['0', '–', '–'])
})

test('shows the guide as soon as the user returns to the home tab after signing in', async () => {
  clearAuthStorage()
  stubBackend({ [SPACES]: page(space(1)), [CHECK]: { code: 0, data: true } })
  storage.remove('hasShowGuide')
  const { host } = await open()
  simulatedPhone.hideApp()
  saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' })
  simulatedPhone.showApp()
  await vi.waitFor(() => expect(host.querySelector('.guide')?.textContent).toContain('开始指引'))
})

test('returns to the previous step of the guide on "back"', async () => {
  stubBackend({ [SPACES]: page(space(1)), [CHECK]: { code: 0, data: true } })
  storage.remove('hasShowGuide')
  const { host } = await open()
  const guide = () => host.querySelector('.guide')?.textContent
  await vi.waitFor(() => expect(guide()).toContain('开始指引'))
  await tapButton('开始指引')
  await vi.waitFor(() => expect(guide()).toContain('下一步'))
  const goBack = () => topPage()!.hooks.onBackPress.some((hook) => hook() === true)
  expect(goBack()).toBe(true)
  await vi.waitFor(() => expect(guide()).toContain('开始指引'))
  expect(goBack()).toBe(true)
  await vi.waitFor(() => expect(guide()).toBeUndefined())
  expect(goBack()).toBe(false)
})
