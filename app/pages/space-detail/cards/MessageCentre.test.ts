import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { overlays, openQuestions } from '../../../shell/overlays'
import { storage } from '../../../shell/storage'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { mountComponent, tapButton } from '../../../testing/mount'
import type { DeviceLink } from '../device-link/device-link'
import { device } from '../device-link/testing'
import { provideCardHost } from './host'
import MessageCentre from './MessageCentre.vue'
import { usePageNotices, type PageNotices } from './usePageNotices'

afterEach(() => void vi.unstubAllGlobals())

const place = () => ({ petId: '5', spaceId: '7' })

function open() {
  let notices!: PageNotices
  const page = defineComponent(() => {
    const link = { devices: { value: [device('a')] } } as unknown as DeviceLink
    provideCardHost({ link, place, trackOperation: () => {} })
    notices = usePageNotices(place)
    notices.openMessageLog()
    return () => h(MessageCentre, { notices })
  })
  mountComponent(page)
  return notices
}
const titles = () => [...document.querySelectorAll('li strong')].map(({ textContent }) => textContent)
const tabs = () => [...document.querySelectorAll('[role=tab]')].map(({ textContent }) => textContent)
const at = (minute: number) => new Date(2030, 11, 31, 12, minute).getTime()

test('the log of today comes in pages, between what the phone has kept; trouble can be tried again', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: at(59) })
  storage.set('message_history_pet_5', [{ id: 'x', title: '喂食', type: 'info', content: '', timestamp: at(44) + 1 }])
  const logs = Array.from({ length: 45 }, (_, i) => ({
    id: i,
    type: `${45 - i}`,
    content: '{}',
    createTime: at(45 - i),
  }))
  let answer: unknown = new Error('no network')
  const calls = stubBackend({
    'POST /app-api/iot/device/logs/query': ({ body }: RecordedRequest) => {
      const { pageNo, pageSize } = body as { pageNo: number; pageSize: number }
      const list = logs.slice((pageNo - 1) * pageSize, pageNo * pageSize)
      return answer ?? { code: 0, data: { list, total: 45 } }
    },
  })
  open()
  await expect.poll(titles).toEqual(['喂食'])
  vi.useRealTimers()
  await expect.poll(() => document.body.textContent).toContain('重新加载')
  answer = undefined
  await tapButton('重新加载')
  await expect.poll(() => titles().length).toBe(21)
  expect(titles().slice(0, 3)).toEqual(['45', '喂食', '44'])
  const scroller = document.querySelector('.scroll-area')!
  for (const length of [41, 46]) {
    scroller.scrollTo(0, 1e6)
    await expect.poll(() => titles().length).toBe(length)
  }
  expect(document.body.textContent).toContain('已经到底了')
  expect(calls.map(({ body }) => (body as { pageNo: number }).pageNo)).toEqual([1, 1, 2, 3])
  expect(calls[0].body).toMatchObject({ deviceId: 'a', startTime: '2030-12-31', endTime: '2031-01-01' })
})

test('abroad, "today" is the day at home as soon as an answer has told it', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2030, 11, 31, 23, 30) })
  // Nowhere is it later.
  const data = { timeZone: 'Pacific/Kiritimati', list: [], total: 0 }
  const calls = stubBackend({ 'POST /app-api/iot/device/logs/query': { code: 0, data } })
  open()
  const days = () => calls.map(({ body }) => (body as { startTime: string }).startTime)
  await expect.poll(days).toEqual(['2030-12-31', '2031-01-01'])
  vi.useRealTimers()
})

test('kept notices are read once they were seen, and can be removed', async () => {
  stubBackend({})
  const notice = (id: number, content: string) => ({ id, type: 'warning', title: content, content, timestamp: id })
  storage.set('messageQueue_7', [notice(3, '三'), notice(2, '二'), notice(1, '一')])
  const { messageQueue } = open()
  await expect.poll(tabs).toEqual(['历史日志', '消息3'])
  await expect.poll(() => document.body.textContent).toContain('糟糕，加载失败了')
  await tapButton('消息3')
  expect(tabs()).toEqual(['历史日志', '消息'])
  await tapButton('删除')
  expect(titles()).toEqual(['三', '二'])
  expect(storage.get('messageQueue_7')).toMatchObject([{ title: '三', read: true }, { title: '二' }])
  await tapButton('清空')
  openQuestions.pop()!.answer(true)
  await expect.poll(() => messageQueue.value).toEqual([])
  await tapButton('清空')
  expect([openQuestions.length, overlays.toast?.title]).toEqual([0, '无消息记录'])
})
