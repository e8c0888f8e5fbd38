/*
 * Mounts the notice stack over the notices composable and checks what pops up, for how long, and
 * what is left in storage. `openPage` plays one visit; calling it twice in a test gives a second
 * visit that reads what the first one stored. The clock is fake, so time passes only through
 * `advanceTimersByTime`, and `nextTick` lets the DOM follow before it is read or clicked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { storage } from '../../../shell/storage'
import { mountComponent, unmountAll } from '../../../testing/mount'
import type { DeviceNotice } from '../device-link/device-events'
import NoticeStack from './NoticeStack.vue'
import { usePageNotices, type PageNotices } from './usePageNotices'

/**
 * Ends with the `spaceId` that `openPage` passes, so the two must change together.
 */
const STORAGE_KEY = 'messageQueue_7'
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

/**
 * The event id defaults to the text, so different texts count as different alarms unless a test
 * passes a shared id.
 */
const createNotice = (content: string, type: DeviceNotice['type'] = 'warning', eventId = content): DeviceNotice => ({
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
  const getPopupTexts = () => notices.activePopups.value.map(({ content }) => content)
  return { notices, getPopupTexts }
}
const readStoredNotices = () => storage.get<{ content: string; dismissed: boolean }[]>(STORAGE_KEY)!

test('stacks popups, shows each on top for six seconds, and does not repeat them on the next visit', async () => {
  const { notices, getPopupTexts } = openPage()
  notices.showMessagePopup(createNotice('一'))
  await nextTick()
  vi.advanceTimersByTime(1000)
  notices.showMessagePopup(createNotice('二'))
  await nextTick()
  const popups = [...document.querySelectorAll('article')].map((popup) => [popup.textContent, popup.offsetTop])
  expect(popups).toEqual([
    ['警告二 刚刚', 52],
    ['警告一 刚刚', 62],
  ])
  expect(play).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(6000)
  expect(getPopupTexts()).toEqual(['一'])
  // "一" already had 1000 ms on top before "二" covered it. It is still there after 5999 ms more, so
  // its six seconds start anew instead of resuming with 5000 ms left.
  vi.advanceTimersByTime(5999)
  expect(getPopupTexts()).toEqual(['一'])
  unmountAll()
  // "一" was 1 ms from its end. It stays undismissed in storage, so unmounting stops the countdown.
  vi.advanceTimersByTime(5000)
  expect(readStoredNotices().map(({ dismissed }) => dismissed)).toEqual([true, false])

  const nextVisit = openPage()
  expect(nextVisit.getPopupTexts()).toEqual([])
  nextVisit.notices.showMessagePopup(createNotice('三'))
  await nextTick()
  document.querySelector('article')!.click()
  expect(nextVisit.getPopupTexts()).toEqual([])
  expect(readStoredNotices().map(({ content, dismissed }) => [content, dismissed])).toEqual([
    ['三', true],
    ['二', true],
    ['一', true],
  ])
})

test('shows emergencies first, each popup for its full time, and only the latest popup about the same alarm', async () => {
  const { notices, getPopupTexts } = openPage()
  notices.showMessagePopup(createNotice('昨天以前', 'emergency'), Date.now() - 24 * 3_600_000)
  notices.showMessagePopup(createNotice('漏水', 'emergency'))
  notices.showMessagePopup(createNotice('水温31℃', 'warning', '水温'))
  notices.showMessagePopup(createNotice('水质', 'warning'))
  notices.showMessagePopup(createNotice('水温32℃', 'warning', '水温'))
  const topPopups = []
  // The clock advances after each reading. "水温32℃" replaces "水温31℃", which has the same event id,
  // and comes before the older "水质". The fourth reading finds an empty stack.
  for (let turn = 0; turn < 4; turn++, vi.advanceTimersByTime(6000)) topPopups.push(getPopupTexts()[0])
  expect(topPopups).toEqual(['漏水', '水温32℃', '水质', undefined])
  await nextTick()
  expect(play).toHaveBeenCalledTimes(1)
})

test('dismisses only one popup on a double tap', async () => {
  const { notices, getPopupTexts } = openPage()
  notices.showMessagePopup(createNotice('水质'))
  notices.showMessagePopup(createNotice('漏水', 'emergency'))
  for (let tap = 0; tap < 2; tap++) {
    // After the first tap this brings "水质" to the top, so the second tap really lands on it. No
    // fake time passes between the taps.
    await nextTick()
    document.querySelector('article')!.click()
  }
  expect(getPopupTexts()).toEqual(['水质'])
})

test('stores the newest notices if the storage is full, and shows popups even if the sound fails', () => {
  play.mockRejectedValueOnce(new Error('refused'))
  const { notices, getPopupTexts } = openPage()
  // Taken before the spy is installed; otherwise the mock would call itself.
  const write = Storage.prototype.setItem
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    if (text.length > 1000) throw new DOMException('full', 'QuotaExceededError')
    write.call(this, key, text)
  })
  for (let number = 1; number <= 20; number++) notices.showMessagePopup(createNotice(`${number}`))
  expect(getPopupTexts()).toHaveLength(20)
  expect(readStoredNotices().length).toBeGreaterThan(2)
  expect(readStoredNotices()[0].content).toBe('20')
})
