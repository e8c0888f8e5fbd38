import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import type { PageQuery } from '../../services/reply'
import { createResponseCache } from '../../services/response-cache'
import { simulatedPhone } from '../../shell/simulated-phone'
import { mountPage } from '../../testing/mount'
import PagedList from './PagedList.vue'

type Row = { id: number }
const copy = createResponseCache('rows')
let backend: Row[] | Error
let requestedPages: PageQuery[]

beforeEach(() => {
  requestedPages = []
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

const rows = (from: number, to: number): Row[] => Array.from({ length: to - from + 1 }, (_, i) => ({ id: from + i }))
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

const Page = defineComponent(() => {
  const list = usePagedList<Row>(
    async (page) => {
      requestedPages.push(page)
      if (backend instanceof Error) throw backend
      const start = (page.pageNo - 1) * page.pageSize
      return { code: 0, data: { list: backend.slice(start, start + page.pageSize), total: backend.length } }
    },
    { cache: copy },
  )
  return () =>
    h(
      PagedList<Row>,
      { list, emptyTitle: '还没有' },
      { default: ({ item }: { item: Row }) => h('article', `${item.id}`) },
    )
})

async function open() {
  const { host } = mountPage(Page)
  await pass(50)
  const shown = () => [...host.querySelectorAll('article')].map((row) => Number(row.textContent))
  return { host, shown }
}

test('keeps the last rows while the backend is down, and loads again by itself', async () => {
  backend = rows(1, 3)
  await open()
  backend = new Error('今天休息')
  const { host, shown } = await open()
  expect(shown()).toEqual([1, 2, 3])
  expect(host.textContent).toContain('今天休息')

  backend = rows(1, 4)
  await pass(10_000)
  expect(shown()).toEqual([1, 2, 3, 4])
  expect(host.textContent).not.toContain('今天休息')
})

test('shows the error message until a request succeeds', async () => {
  backend = new Error('今天休息')
  const { host } = await open()
  // The first retry comes after one second, so it is the third request that ends the first ten seconds.
  for (let tries = 3; tries < 6; tries++) {
    expect(host.textContent).toContain('今天休息刷新重试')
    await pass(10_000)
    expect(requestedPages).toHaveLength(tries)
  }
})

test('sends no requests while the page is hidden, and one when it is shown again', async () => {
  backend = new Error('今天休息')
  await open()
  simulatedPhone.hideApp()
  await pass(60_000)
  expect(requestedPages).toHaveLength(1)
  backend = rows(1, 3)
  simulatedPhone.showApp()
  await pass(60_000)
  expect(requestedPages).toHaveLength(2)
})

test('loads the list again when it is pulled down far enough', async () => {
  backend = rows(1, 3)
  const { host, shown } = await open()
  const area = host.querySelector('.scroll-area')!
  async function pull(distance: number) {
    const touch = (clientY: number) => [new Touch({ identifier: 1, target: area, clientY })]
    area.dispatchEvent(new TouchEvent('touchstart', { touches: touch(100) }))
    area.dispatchEvent(new TouchEvent('touchmove', { touches: touch(100 + distance) }))
    area.dispatchEvent(new TouchEvent('touchend'))
    await pass(50)
  }
  backend = rows(0, 3)
  await pull(60)
  expect(shown()).toEqual([1, 2, 3])
  await pull(160)
  expect(shown()).toEqual([0, 1, 2, 3])
})

test('keeps the visible rows in place when new rows appear above them', async () => {
  backend = rows(1, 200)
  const { host, shown } = await open()
  // The loaded rows are drawn one after the other, one in each frame.
  await pass(500)
  vi.useRealTimers()
  const row = (id: number) => [...host.querySelectorAll('article')].find((article) => article.textContent === `${id}`)
  while (!row(40)) {
    host.querySelector('.scroll-area')!.scrollTo({ top: 1e6 })
    await new Promise(requestAnimationFrame)
  }
  row(20)!.scrollIntoView()
  await new Promise(requestAnimationFrame)
  const before = row(20)!.getBoundingClientRect().top
  backend = rows(-4, 200)
  simulatedPhone.hideApp()
  simulatedPhone.showApp()
  await vi.waitFor(() => expect(shown()[0]).toBe(-4))
  await new Promise(requestAnimationFrame)
  expect(row(20)!.getBoundingClientRect().top).toBeCloseTo(before, 0)
})
