import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { addDays } from '../../data/general/time-labels'
import { on } from '../../services/events'
import { createResponseCache } from '../../services/response-cache'
import { hideToast } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import CreateSharePage from './CreateSharePage.vue'

const SPACE = '/app-api/pet/space'
const CREATE = `POST ${SPACE}/share`
const spaces = [
  { id: 3, name: '空房间', deviceCount: 0 },
  { id: 4, name: '客厅鱼缸', deviceCount: 2 },
  { id: 5, name: '阳台', deviceCount: 1 },
]
const bindings: Record<string, object[]> = {
  4: [
    { objectType: 2, objectId: '19', objectName: '主缸管家' },
    { objectType: 2, objectId: '20', objectName: '摄像头' },
    { objectType: 1, objectId: 7, objectName: '泡泡' },
  ],
  5: [{ objectType: 2, objectId: '21', objectName: '' }],
}

beforeEach(hideToast)

/** Taps a button until a text appears, because the page ignores the second of two quick taps. */
const tapUntilShown = (button: string, text: string) =>
  vi.waitFor(async () => {
    await tapButton(button)
    expect(document.body.textContent).toContain(text)
  })

function openPage(query = '', replies: Record<string, unknown> = {}) {
  const requests = stubBackend({
    [`GET ${SPACE}/get-my-all`]: { code: 0, data: spaces },
    [`GET ${SPACE}/getbind`]: ({ query }: { query: { spaceId: string } }) => ({
      code: 0,
      data: bindings[query.spaceId],
    }),
    ...replies,
  })
  const { host } = mountPage(CreateSharePage, `/pages/test/test${query}`)
  return {
    waitForText: (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text)),
    async toggleDevice(name: string) {
      const rows = [...host.querySelectorAll('label')]
      rows.find((label) => label.textContent!.includes(name))!.click()
      await nextTick()
    },
    async enterMobile(mobile: string) {
      const field = await vi.waitUntil(() => host.querySelector<HTMLInputElement>('input[type=tel]'))
      field.value = mobile
      field.dispatchEvent(new Event('input'))
    },
    getCreatedShares: () =>
      requests.filter(({ method }) => method === 'POST').map(({ body }) => body as Record<string, unknown>),
  }
}

test('says what is missing in each step, shows why the backend refuses, and ignores a double tap', async () => {
  let isAllowed = false
  const { waitForText, toggleDevice, enterMobile, getCreatedShares } = openPage('', {
    [CREATE]: () =>
      isAllowed ? { code: 0, data: { id: 9, shareType: 'ACCOUNT' } } : { code: 400, msg: '这个手机号还没有注册' },
  })
  await waitForText('主缸管家')
  await tapButton('下一步')
  await waitForText('请选择有效期')
  for (const name of ['主缸管家', '摄像头']) await toggleDevice(name)
  await tapButton('下一步')
  await waitForText('请至少选择一个设备')
  await toggleDevice('主缸管家')
  await tapButton('7天')
  await tapButton('下一步')
  await waitForText('选择分享方式')
  await tapUntilShown('确认分享', '请输入手机号')
  await enterMobile('1380000000')
  await tapButton('确认分享')
  await waitForText('请输入正确的手机号')
  await enterMobile('13800000003')
  await tapButton('确认分享')
  await tapButton('确认分享')
  await waitForText('这个手机号还没有注册')
  expect(getCreatedShares()).toHaveLength(1)
  isAllowed = true
  const onShareCreated = vi.fn()
  const removeListener = on('shareCreated', onShareCreated)
  await tapUntilShown('确认分享', '空间已成功分享给对方')
  await tapButton('确定')
  await vi.waitFor(() => expect(onShareCreated).toHaveBeenCalledOnce())
  removeListener()
  const { expireTime, ...share } = getCreatedShares()[1]
  expect(share).toEqual({
    petSpaceId: 4,
    shareType: 'ACCOUNT',
    sharee: '13800000003',
    excludeItems: [{ objectId: '20', objectType: 2 }],
  })
  expect(Math.abs(Number(expireTime) - addDays(new Date(), 7).getTime())).toBeLessThan(60_000)
})

test('offers only the requested space and sends the share as a WeChat card', async () => {
  simulatedPhone.sentCards = []
  const { waitForText, getCreatedShares } = openPage('?spaceId=5', {
    [CREATE]: { code: 0, data: { shareCode: 'a b', shareType: 'WECHAT' } },
  })
  await waitForText('未命名设备')
  expect(document.body.textContent).not.toContain('客厅鱼缸')
  await tapButton('永久')
  await tapButton('下一步')
  await waitForText('选择分享方式')
  await vi.waitFor(() => document.querySelectorAll<HTMLElement>('[role=radio]')[1].click())
  await tapButton('确认分享')
  await waitForText('分享已创建')
  await tapButton('分享给好友')
  await waitForText('分享成功')
  expect(getCreatedShares()[0]).toEqual({ petSpaceId: 5, shareType: 'WECHAT', expireTime: expect.any(Number) })
  expect(simulatedPhone.sentCards[0].path).toContain('?shareCode=a%20b')
})

test('keeps the selected space when a reloaded list begins with another one', async () => {
  createResponseCache('spaces_to_share_').setCachedData([spaces[1]])
  let sendReply!: (list: unknown) => void
  const requestSpaces = () => new Promise((resolve) => (sendReply = resolve))
  const { waitForText } = openPage('', { [`GET ${SPACE}/get-my-all`]: requestSpaces })
  await waitForText('主缸管家')
  sendReply({ code: 0, data: [spaces[2], spaces[1]] })
  await waitForText('阳台')
  expect(document.querySelector('[aria-checked=true]')!.textContent).toContain('客厅鱼缸')
})

test.each(['?spaceId=3', '?spaceId=99'])(
  'offers no space without devices and no space of another user: %s',
  async (query) => {
    await openPage(query).waitForText('空间暂无设备，请添加后再分享')
  },
)
