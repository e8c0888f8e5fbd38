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
const bound: Record<string, object[]> = {
  4: [
    { objectType: 2, objectId: '19', objectName: '主缸管家' },
    { objectType: 2, objectId: '20', objectName: '摄像头' },
    { objectType: 1, objectId: 7, objectName: '泡泡' },
  ],
  5: [{ objectType: 2, objectId: '21', objectName: '' }],
}

beforeEach(hideToast)

/** Quick taps in a row are taken for one, so this taps until it has shown. */
const press = (button: string, text: string) =>
  vi.waitFor(async () => {
    await tapButton(button)
    expect(document.body.textContent).toContain(text)
  })

function open(query = '', answers: Record<string, unknown> = {}) {
  const calls = stubBackend({
    [`GET ${SPACE}/get-my-all`]: { code: 0, data: spaces },
    [`GET ${SPACE}/getbind`]: ({ query }: { query: { spaceId: string } }) => ({ code: 0, data: bound[query.spaceId] }),
    ...answers,
  })
  const { host } = mountPage(CreateSharePage, `/pages/test/test${query}`)
  return {
    seen: (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text)),
    async flip(name: string) {
      const rows = [...host.querySelectorAll('label')]
      rows.find((one) => one.textContent!.includes(name))!.click()
      await nextTick()
    },
    async type(mobile: string) {
      const field = await vi.waitUntil(() => host.querySelector<HTMLInputElement>('input[type=tel]'))
      field.value = mobile
      field.dispatchEvent(new Event('input'))
    },
    created: () => calls.filter(({ method }) => method === 'POST').map(({ body }) => body as Record<string, unknown>),
  }
}

test('each step says what is missing; a refusal says why; one share for a double tap', async () => {
  let isAllowed = false
  const { seen, flip, type, created } = open('', {
    [CREATE]: () =>
      isAllowed ? { code: 0, data: { id: 9, shareType: 'ACCOUNT' } } : { code: 400, msg: '这个手机号还没有注册' },
  })
  await seen('主缸管家')
  await tapButton('下一步')
  await seen('请选择有效期')
  for (const name of ['主缸管家', '摄像头']) await flip(name)
  await tapButton('下一步')
  await seen('请至少选择一个设备')
  await flip('主缸管家')
  await tapButton('7天')
  await tapButton('下一步')
  await seen('选择分享方式')
  await press('确认分享', '请输入手机号')
  await type('1380000000')
  await tapButton('确认分享')
  await seen('请输入正确的手机号')
  await type('13800000003')
  await tapButton('确认分享')
  await tapButton('确认分享')
  await seen('这个手机号还没有注册')
  expect(created()).toHaveLength(1)
  isAllowed = true
  const told = vi.fn()
  const stop = on('shareCreated', told)
  await press('确认分享', '空间已成功分享给对方')
  await tapButton('确定')
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce())
  stop()
  const { expireTime, ...share } = created()[1]
  expect(share).toEqual({
    petSpaceId: 4,
    shareType: 'ACCOUNT',
    sharee: '13800000003',
    excludeItems: [{ objectId: '20', objectType: 2 }],
  })
  expect(Math.abs(Number(expireTime) - addDays(new Date(), 7).getTime())).toBeLessThan(60_000)
})

test('a space that was asked for is the only one, and goes out as a card', async () => {
  simulatedPhone.sentCards = []
  const { seen, created } = open('?spaceId=5', {
    [CREATE]: { code: 0, data: { shareCode: 'a b', shareType: 'WECHAT' } },
  })
  await seen('未命名设备')
  expect(document.body.textContent).not.toContain('客厅鱼缸')
  await tapButton('永久')
  await tapButton('下一步')
  await seen('选择分享方式')
  await vi.waitFor(() => document.querySelectorAll<HTMLElement>('[role=radio]')[1].click())
  await tapButton('确认分享')
  await seen('分享已创建')
  await tapButton('分享给好友')
  await seen('分享成功')
  expect(created()[0]).toEqual({ petSpaceId: 5, shareType: 'WECHAT', expireTime: expect.any(Number) })
  expect(simulatedPhone.sentCards[0].path).toContain('?shareCode=a%20b')
})

test('the space that is seen is the one that is shared, also when a newer list begins with another', async () => {
  createResponseCache('spaces_to_share_').set([spaces[1]])
  let answer!: (list: unknown) => void
  const list = () => new Promise((resolve) => (answer = resolve))
  const { seen } = open('', { [`GET ${SPACE}/get-my-all`]: list })
  await seen('主缸管家')
  answer({ code: 0, data: [spaces[2], spaces[1]] })
  await seen('阳台')
  expect(document.querySelector('[aria-checked=true]')!.textContent).toContain('客厅鱼缸')
})

test.each(['?spaceId=3', '?spaceId=99'])('a space without devices, or not one of the user: %s', async (query) => {
  await open(query).seen('空间暂无设备，请添加后再分享')
})
