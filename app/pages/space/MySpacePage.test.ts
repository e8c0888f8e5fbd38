import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SpaceRecord } from '../../data/spaces/space'
import { saveLoginData } from '../../services/session'
import { emit } from '../../services/events'
import { overlays, hideToast } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import MySpacePage from './MySpacePage.vue'

const SPACE = '/app-api/pet/space'
const createSpace = (id: number, more: Partial<SpaceRecord> = {}) => ({
  id,
  name: `空间${id}`,
  type: 1,
  catatoryId: 7,
  spaceTemplateId: 1,
  spaceTemplateName: '鱼缸模板',
  spaceImag: '/static/cat/2.png',
  defaultSpaceImg: '/static/cat/2.png',
  spaceCartoonImag: '',
  isFavorite: 0,
  creator: 1,
  isAllOffline: false,
  topicProp: [],
  ...more,
})
const createPageReply = (...list: object[]) => ({ code: 0, data: { list, total: list.length } })

beforeEach(() => {
  hideToast()
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: { id: 1, nickname: '', avatar: '', mobile: '' } })
})
afterEach(() => {
  Object.assign(simulatedPhone, { network: null, picks: null })
  vi.unstubAllGlobals()
})

async function openPage(replies: Record<string, unknown>) {
  const requests = stubBackend(replies)
  const { host } = mountPage(MySpacePage)
  await vi.waitFor(() => expect(host.querySelector('.segment')).not.toBeNull())
  const getCardNames = () => [...host.querySelectorAll('article')].map((card) => card.querySelector('h2')?.textContent)
  /** Finds a button by its text or by its label for screen readers. */
  const findButton = (name: string) =>
    [...host.querySelectorAll('button')].find((button) => (button.ariaLabel ?? button.textContent!.trim()) === name)
  const tap = async (name: string) => (await vi.waitUntil(() => findButton(name))).click()
  const waitForToast = (title: string) => vi.waitFor(() => expect(overlays.toast?.title).toBe(title))
  const getRequests = (method: string) => requests.filter((request) => request.method === method)
  return { host, requests, getCardNames, findButton, tap, waitForToast, getRequests }
}

test('filters the spaces by ownership and template', async () => {
  const { getCardNames, tap } = await openPage({
    [`GET ${SPACE}/page`]: createPageReply(
      createSpace(1, { isFavorite: 1 }),
      createSpace(2, { spaceTemplateId: null }),
      createSpace(3, { isFavorite: 1, creator: 2, spaceTemplateId: 5, spaceTemplateName: '花园模板' }),
    ),
  })
  for (const [tab, shown] of [
    ['收藏', ['空间1']],
    ['受邀', ['空间3']],
    ['鱼缸', []],
    ['花园', ['空间3']],
  ] as const) {
    await tap(tab)
    await vi.waitFor(() => expect(getCardNames()).toEqual(shown))
  }
})

test('ignores a late reply for a kind that is no longer selected', async () => {
  let answerPets = (_: unknown) => {}
  const { getCardNames, tap, requests } = await openPage({
    [`GET ${SPACE}/page`]: ({ query }: RecordedRequest) =>
      query.catatoryType === '1'
        ? new Promise((resolve) => (answerPets = resolve))
        : createPageReply(createSpace(2, { type: 2 })),
  })
  await tap('萌宠')
  await tap('植物')
  await vi.waitFor(() => expect(getCardNames()).toEqual(['空间2']))
  await tap('植物(1)')
  answerPets(createPageReply(createSpace(1)))
  await new Promise((done) => setTimeout(done, 50))
  expect(getCardNames()).toEqual(['空间2'])
  expect(requests.map(({ query }) => query.catatoryType)).toEqual([undefined, '1', '2'])
})

test('loads the next page only when the user scrolls to it', async () => {
  const many = Array.from({ length: 10 }, (_, i) => createSpace(i + 1))
  const { getCardNames, tap, requests } = await openPage({
    [`GET ${SPACE}/page`]: { code: 0, data: { list: many, total: 25 } },
  })
  await tap('萌宠')
  await vi.waitFor(() => expect(getCardNames()).toHaveLength(10))
  await new Promise((done) => setTimeout(done, 50))
  expect(requests.map(({ query }) => query.pageNo)).toEqual(['1', '1'])
})

test('changes the star immediately, and sends quick taps one after the other', async () => {
  const sendReplies: ((reply: unknown) => void)[] = []
  const { host, waitForToast, getRequests } = await openPage({
    [`GET ${SPACE}/page`]: createPageReply(createSpace(1)),
    [`POST ${SPACE}/1/favorite`]: () => new Promise((resolve) => sendReplies.push(resolve)),
  })
  const star = host.querySelector<HTMLElement>('article [aria-label="收藏"]')!
  for (const marked of ['true', 'false']) {
    star.click()
    await vi.waitFor(() => expect(star.ariaPressed).toBe(marked))
  }
  sendReplies[0]({ code: 0 })
  await vi.waitFor(() => expect(sendReplies).toHaveLength(2))
  expect(getRequests('POST').map(({ query }) => query.isFavorite)).toEqual(['1', '0'])
  sendReplies[1]({ code: 400, msg: '空间已被删除' })
  await waitForToast('空间已被删除')
  await vi.waitFor(() => expect(star.ariaPressed).toBe('true'))
})

test('ignores outdated stars and deleted spaces in the reply to an earlier request', async () => {
  const replies: Record<string, unknown> = {
    [`GET ${SPACE}/page`]: createPageReply(createSpace(1), createSpace(2)),
    [`POST ${SPACE}/1/favorite`]: { code: 0 },
    // Another phone has already deleted the space.
    [`DELETE ${SPACE}/delete`]: { code: 404, msg: '空间不存在或已被删除' },
  }
  const { host, getCardNames, findButton, tap, waitForToast } = await openPage(replies)
  await vi.waitFor(() => expect(getCardNames()).toHaveLength(2))
  let answerLate = (_: unknown) => {}
  replies[`GET ${SPACE}/page`] = () => new Promise((resolve) => (answerLate = resolve))
  emit('refreshSpaceList')
  const star = host.querySelector<HTMLElement>('article [aria-label="收藏"]')!
  star.click()
  await waitForToast('已收藏')
  host.querySelectorAll<HTMLElement>('article [aria-label="删除"]')[1].click()
  await vi.waitFor(() => expect(findButton('确定')).toBeDefined())
  await tap('确定')
  await waitForToast('删除成功')
  answerLate(createPageReply(createSpace(1), createSpace(2)))
  await waitForToast('刷新成功')
  expect([getCardNames(), star.ariaPressed]).toEqual([['空间1'], 'true'])
})

test('checks, saves and shows a new name', async () => {
  const { host, getCardNames, tap, waitForToast, getRequests } = await openPage({
    [`GET ${SPACE}/page`]: createPageReply(createSpace(1)),
    [`PUT ${SPACE}/update`]: { code: 0 },
  })
  async function rename(name: string) {
    await tap('重命名')
    const field = await vi.waitUntil(() => host.querySelector<HTMLInputElement>('article input'))
    field.value = name
    field.dispatchEvent(new Event('input', { bubbles: true }))
    await tap('确认')
  }
  await rename(' 空间1 ')
  await vi.waitFor(() => expect(getCardNames()).toEqual(['空间1']))
  await rename('  ')
  await waitForToast('空间名称不能为空')
  expect(getRequests('PUT')).toEqual([])
  await tap('取消')
  await rename('大鱼缸')
  await waitForToast('修改成功')
  await vi.waitFor(() => expect(getCardNames()).toEqual(['大鱼缸']))
  expect(getRequests('PUT').map(({ body }) => body)).toEqual([{ id: 1, name: '大鱼缸' }])
})

test('offers to upload a cover again after an error', async () => {
  const canvas = new OffscreenCanvas(2, 2)
  canvas.getContext('2d')
  const picture = await canvas.convertToBlob()
  simulatedPhone.picks = [new File([picture], 'a.png')]
  const url = URL.createObjectURL(picture)
  let sendReply = (_: unknown) => {}
  const { host, findButton, tap, waitForToast, getRequests } = await openPage({
    [`GET ${SPACE}/page`]: createPageReply(createSpace(1)),
    // Another phone has renamed the space in the meantime.
    [`GET ${SPACE}/get`]: { code: 0, data: createSpace(1, { name: '书房' }) },
    'POST /app-api/infra/file/upload': () => new Promise((resolve) => (sendReply = resolve)),
    [`PUT ${SPACE}/update`]: { code: 0 },
  })
  const cover = () => host.querySelector('article img')!.getAttribute('src')
  await tap('更换封面')
  await vi.waitFor(() => expect(findButton('相册')).toBeDefined())
  expect(findButton('删除封面')).toBeUndefined()
  await tap('相册')
  await vi.waitFor(() => expect(cover()).toMatch(/^blob:/))
  await vi.waitFor(() => expect(getRequests('POST')).toHaveLength(1))
  sendReply(new TypeError('no network'))
  await waitForToast('更新失败')
  await vi.waitFor(() => expect(cover()).toBe('/static/cat/2.png'))
  await tap('重新上传')
  await vi.waitFor(() => expect(getRequests('POST')).toHaveLength(2))
  sendReply({ code: 0, data: url })
  await waitForToast('封面更新成功')
  await vi.waitFor(() => expect(cover()).toBe(url))
  expect(getRequests('PUT')[0].body).toEqual({ id: 1, name: '书房', catatoryId: 7, spaceImag: url })
  expect(findButton('删除封面')).toBeDefined()
})

test('asks before deleting, keeps the question open after an error, and resets a filter without spaces', async () => {
  const spaces = [createSpace(1), createSpace(2, { spaceTemplateId: 5, spaceTemplateName: '花园模板' })]
  let isAllowed = false
  const { host, getCardNames, tap, waitForToast } = await openPage({
    [`GET ${SPACE}/page`]: () => createPageReply(...spaces),
    [`DELETE ${SPACE}/delete`]: ({ query }: RecordedRequest) => {
      if (!isAllowed) return { code: 1002, msg: '还有设备在运行' }
      spaces.splice(Number(query.id) - 1, 1)
      return { code: 0 }
    },
  })
  await tap('花园')
  await vi.waitFor(() => expect(getCardNames()).toEqual(['空间2']))
  await tap('删除')
  await tap('确定')
  await vi.waitFor(() => expect(host.textContent).toContain('还有设备在运行'))
  isAllowed = true
  await tap('确定')
  await waitForToast('删除成功')
  await vi.waitFor(() => expect(getCardNames()).toEqual(['空间1']))
})

test('shows that there is no network, and loads the list when the network is back', async () => {
  simulatedPhone.network = 'none'
  const { host, getCardNames, tap, waitForToast, requests } = await openPage({
    [`GET ${SPACE}/page`]: createPageReply(createSpace(1)),
  })
  expect(host.textContent).toContain('您的网络故障了，请检查网络再试')
  await tap('刷新重试')
  await waitForToast('当前网络不可用，请检查网络设置')
  expect(requests).toEqual([])
  simulatedPhone.network = 'wifi'
  await vi.waitFor(() => expect(getCardNames()).toEqual(['空间1']))
  emit('refreshSpaceList')
  await waitForToast('刷新成功')
})
