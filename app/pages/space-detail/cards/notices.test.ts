import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { storage } from '../../../shell/storage'
import { mountComponent, unmountAll } from '../../../testing/mount'
import type { DeviceNotice } from '../device-link/frames'
import NoticeStack from './NoticeStack.vue'
import { usePageNotices, type PageNotices } from './usePageNotices'

const KEY = 'messageQueue_7'
const play = vi.fn(async () => {})

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(play)
  play.mockClear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const notice = (content: string, type: DeviceNotice['type'] = 'warning', eventId = content): DeviceNotice => ({
  type,
  title: '警告',
  content,
  eventId,
  deviceName: '主缸',
  data: {},
})

function openPage() {
  let notices!: PageNotices
  const page = defineComponent(() => {
    notices = usePageNotices(() => ({ petId: '', spaceId: '7' }))
    return () => h(NoticeStack, { notices })
  })
  mountComponent(page)
  const shown = () => notices.activePopups.value.map(({ content }) => content)
  return { notices, shown }
}
const kept = () => storage.get<{ content: string; dismissed: boolean }[]>(KEY)!

test('notices pop up over each other, each lies on top for six seconds, and none comes again on the next visit', async () => {
  const { notices, shown } = openPage()
  notices.showMessagePopup(notice('一'))
  await nextTick()
  vi.advanceTimersByTime(1000)
  notices.showMessagePopup(notice('二'))
  await nextTick()
  const tops = [...document.querySelectorAll('article')].map((one) => [one.textContent, one.offsetTop])
  expect(tops).toEqual([
    ['警告二 刚刚', 52],
    ['警告一 刚刚', 62],
  ])
  expect(play).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(6000)
  expect(shown()).toEqual(['一'])
  vi.advanceTimersByTime(5999)
  expect(shown()).toEqual(['一'])
  unmountAll()
  vi.advanceTimersByTime(5000)
  expect(kept().map(({ dismissed }) => dismissed)).toEqual([true, false])

  const later = openPage()
  expect(later.shown()).toEqual([])
  later.notices.showMessagePopup(notice('三'))
  await nextTick()
  document.querySelector('article')!.click()
  expect(later.shown()).toEqual([])
  expect(kept().map(({ content, dismissed }) => [content, dismissed])).toEqual([
    ['三', true],
    ['二', true],
    ['一', true],
  ])
})

test('of several at once each can be read, the gravest first, and a device that goes on about one thing has one', async () => {
  const { notices, shown } = openPage()
  notices.showMessagePopup(notice('昨天以前', 'emergency'), Date.now() - 24 * 3_600_000)
  notices.showMessagePopup(notice('漏水', 'emergency'))
  notices.showMessagePopup(notice('水温31℃', 'warning', '水温'))
  notices.showMessagePopup(notice('水质', 'warning'))
  notices.showMessagePopup(notice('水温32℃', 'warning', '水温'))
  const order = []
  for (let turn = 0; turn < 4; turn++, vi.advanceTimersByTime(6000)) order.push(shown()[0])
  expect(order).toEqual(['漏水', '水温32℃', '水质', undefined])
  await nextTick()
  expect(play).toHaveBeenCalledTimes(1)
})

test('the second of a double tap puts away no other notice', async () => {
  const { notices, shown } = openPage()
  notices.showMessagePopup(notice('水质'))
  notices.showMessagePopup(notice('漏水', 'emergency'))
  for (let tap = 0; tap < 2; tap++) {
    await nextTick()
    document.querySelector('article')!.click()
  }
  expect(shown()).toEqual(['水质'])
})

test('a full phone keeps the newest notices, and one that cannot play still shows them', () => {
  play.mockRejectedValueOnce(new Error('refused'))
  const { notices, shown } = openPage()
  const write = Storage.prototype.setItem
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    if (text.length > 1000) throw new DOMException('full', 'QuotaExceededError')
    write.call(this, key, text)
  })
  for (let number = 1; number <= 20; number++) notices.showMessagePopup(notice(`${number}`))
  expect(shown()).toHaveLength(20)
  expect(kept().length).toBeGreaterThan(2)
  expect(kept()[0].content).toBe('20')
})
