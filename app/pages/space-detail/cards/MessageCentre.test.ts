import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { overlays, openQuestions } from '../../../shell/overlays'
import { storage } from '../../../shell/storage'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { mountComponent, tapButton } from '../../../testing/mount'
import type { DeviceLink } from '../device-link/device-link'
import { createDeviceRecord } from '../device-link/testing'
import { provideCardContext } from './card-context'
import MessageCentre from './MessageCentre.vue'
import { usePageNotices, type PageNotices } from './usePageNotices'

afterEach(() => void vi.unstubAllGlobals())

const getPetAndSpaceIds = () => ({ petId: '5', spaceId: '7' })

function openMessageCentre() {
  let notices!: PageNotices
  const page = defineComponent(() => {
    const link = { devices: { value: [createDeviceRecord('a')] } } as unknown as DeviceLink
    provideCardContext({ link, getPetAndSpaceIds, trackOperation: () => {} })
    notices = usePageNotices(getPetAndSpaceIds)
    notices.openMessageLog()
    return () => h(MessageCentre, { notices })
  })
  mountComponent(page)
  return notices
}
const getTitles = () => [...document.querySelectorAll('li strong')].map(({ textContent }) => textContent)
const getTabs = () => [...document.querySelectorAll('[role=tab]')].map(({ textContent }) => textContent)
const getTimeAt = (minute: number) => new Date(2030, 11, 31, 12, minute).getTime()

test("loads today's log page by page, merges it with stored messages, and can retry after an error", async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: getTimeAt(59) })
  storage.set('message_history_pet_5', [
    { id: 'x', title: '喂食', type: 'info', content: '', timestamp: getTimeAt(44) + 1 },
  ])
  const logs = Array.from({ length: 45 }, (_, i) => ({
    id: i,
    type: `${45 - i}`,
    content: '{}',
    createTime: getTimeAt(45 - i),
  }))
  let error: unknown = new Error('no network')
  const calls = stubBackend({
    'POST /app-api/iot/device/logs/query': ({ body }: RecordedRequest) => {
      const { pageNo, pageSize } = body as { pageNo: number; pageSize: number }
      const list = logs.slice((pageNo - 1) * pageSize, pageNo * pageSize)
      return error ?? { code: 0, data: { list, total: 45 } }
    },
  })
  openMessageCentre()
  await expect.poll(getTitles).toEqual(['喂食'])
  vi.useRealTimers()
  await expect.poll(() => document.body.textContent).toContain('重新加载')
  error = undefined
  await tapButton('重新加载')
  await expect.poll(() => getTitles().length).toBe(21)
  expect(getTitles().slice(0, 3)).toEqual(['45', '喂食', '44'])
  const scroller = document.querySelector('.scroll-area')!
  for (const length of [41, 46]) {
    scroller.scrollTo(0, 1e6)
    await expect.poll(() => getTitles().length).toBe(length)
  }
  expect(document.body.textContent).toContain('已经到底了')
  expect(calls.map(({ body }) => (body as { pageNo: number }).pageNo)).toEqual([1, 1, 2, 3])
  expect(calls[0].body).toMatchObject({ deviceId: 'a', startTime: '2030-12-31', endTime: '2031-01-01' })
})

test("loads the log of the current day in the backend's time zone as soon as a reply contains it", async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2030, 11, 31, 23, 30) })
  // This time zone is ahead of all others.
  const data = { timeZone: 'Pacific/Kiritimati', list: [], total: 0 }
  const calls = stubBackend({ 'POST /app-api/iot/device/logs/query': { code: 0, data } })
  openMessageCentre()
  const getRequestedDays = () => calls.map(({ body }) => (body as { startTime: string }).startTime)
  await expect.poll(getRequestedDays).toEqual(['2030-12-31', '2031-01-01'])
  vi.useRealTimers()
})

test('marks stored notices as read when their tab is opened, and can delete them', async () => {
  stubBackend({})
  const createNotice = (id: number, content: string) => ({
    id,
    type: 'warning',
    title: content,
    content,
    timestamp: id,
  })
  storage.set('messageQueue_7', [createNotice(3, '三'), createNotice(2, '二'), createNotice(1, '一')])
  const { messageQueue } = openMessageCentre()
  await expect.poll(getTabs).toEqual(['历史日志', '消息3'])
  await expect.poll(() => document.body.textContent).toContain('糟糕，加载失败了')
  await tapButton('消息3')
  expect(getTabs()).toEqual(['历史日志', '消息'])
  await tapButton('删除')
  expect(getTitles()).toEqual(['三', '二'])
  expect(storage.get('messageQueue_7')).toMatchObject([{ title: '三', read: true }, { title: '二' }])
  await tapButton('清空')
  openQuestions.pop()!.closeQuestion(true)
  await expect.poll(() => messageQueue.value).toEqual([])
  await tapButton('清空')
  expect([openQuestions.length, overlays.toast?.title]).toEqual([0, '无消息记录'])
})
