import { effectScope, nextTick, ref } from 'vue'
import { expect, test } from 'vitest'
import { GONE } from '../services/endpoints/general'
import { RequestFailure, type ApiResponse, type PageQuery, type PageResult } from '../services/reply'
import { saveLoginData } from '../services/session'
import { createResponseCache } from '../services/response-cache'
import { usePagedList } from './usePagedList'

interface Row {
  id: number | string
  name?: string
}
type Reply = ApiResponse<PageResult<Row> | Row[]>

const rows = (from: number, to: number): Row[] => Array.from({ length: to - from + 1 }, (_, i) => ({ id: from + i }))
const page = (list: Row[], total: number): Reply => ({ code: 0, data: { list, total } })

/** Creates a list. The test replies to its requests. */
function createList(options: Parameters<typeof usePagedList<Row, Row>>[1] = {}) {
  const requests: (PageQuery & { answer: (reply: Reply) => void; fail: (why: unknown) => void })[] = []
  const scope = effectScope()
  const ask = (query: PageQuery) => new Promise<Reply>((answer, fail) => requests.push({ ...query, answer, fail }))
  const list = scope.run(() => usePagedList<Row, Row>(ask, options))!
  const ids = () => list.items.value.map(({ id }) => id)
  /** Calls a function that sends a request, and replies to it. */
  async function load(sendRequest: () => Promise<boolean>, reply: Reply) {
    const done = sendRequest()
    requests.at(-1)!.answer(reply)
    return done
  }
  return { requests, scope, list, ids, load }
}

test.each<[string, (from: number, to: number) => Reply]>([
  ['the total', (from, to) => page(rows(from, to), 25)],
  ['an incomplete page', (from, to) => ({ code: 0, data: rows(from, to) })],
  [
    'an incomplete page in a nested object',
    (from, to) => ({ code: 0, data: { data: { list: rows(from, to) } } as never }),
  ],
])('loads 25 rows in three pages, and recognises the end by %s', async (_, reply) => {
  const { requests, list, ids, load } = createList()
  expect(await load(list.refresh, reply(1, 10))).toBe(true)
  expect(await load(list.loadMore, reply(11, 20))).toBe(true)
  expect(await load(list.loadMore, reply(21, 25))).toBe(true)
  expect(await list.loadMore()).toBe(false)
  expect(requests.map(({ pageNo }) => pageNo)).toEqual([1, 2, 3])
  expect(ids()).toEqual(rows(1, 25).map(({ id }) => id))

  void list.refresh()
  expect(requests.at(-1)).toMatchObject({ pageNo: 1, pageSize: 30 })
})

test('shows the reply to the latest request, even if an older one arrives later', async () => {
  const { requests, list, ids } = createList()
  const early = list.refresh()
  const late = list.refresh()
  requests[1].answer(page([{ id: 'new' }], 1))
  expect(await late).toBe(true)
  requests[0].answer(page([{ id: 'old' }], 1))
  expect(await early).toBe(false)
  expect(ids()).toEqual(['new'])
})

test('loads again when the selection changes, and removes the old rows if that fails', async () => {
  const kind = ref('cats')
  const { requests, list, ids, load } = createList({ getFilters: () => kind.value })
  await load(list.refresh, page(rows(1, 10), 12))
  kind.value = 'fish'
  await nextTick()
  expect([requests.length, list.isKnown.value, list.hasMore.value]).toEqual([2, false, false])
  requests[1].fail(new Error('今天休息'))
  await expect.poll(() => list.errorMessage.value).toBe('今天休息')
  expect(ids()).toEqual([])
})

test('keeps the list if the next page fails, and can request that page again', async () => {
  const { requests, list, ids, load } = createList()
  await load(list.refresh, page(rows(1, 10), 12))
  expect(await load(list.loadMore, {})).toBe(false)
  expect([ids().length, list.loadMoreError.value, list.errorMessage.value]).toEqual([10, '加载失败', ''])

  // Another user has added a row at the top, so the last row of page 1 comes again. It also has a new name.
  expect(await load(list.loadMore, page([{ id: '10', name: 'new' }, { id: 11 }, { id: 12 }], 13))).toBe(true)
  expect(requests[2].pageNo).toBe(2)
  expect(ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, '10', 11, 12])
  expect(list.items.value[9].name).toBe('new')
})

test('keeps the changes of the user if the reply to a running request does not contain them', async () => {
  const { requests, list, ids, load } = createList()
  await load(list.refresh, page(rows(1, 10), 25))
  const late = list.refresh()
  list.change('2', { name: 'Momo' })
  list.remove(3)
  requests[1].answer(page(rows(1, 10), 25))
  await late
  expect(ids()).toEqual([1, 2, 4, 5, 6, 7, 8, 9, 10])
  expect([list.items.value[1].name, list.total.value]).toEqual(['Momo', 24])

  // Row 11 has moved up to the first page, so that page is requested again.
  await load(list.loadMore, page([...rows(1, 2), ...rows(4, 11)], 24))
  expect(requests[2].pageNo).toBe(1)
  expect(ids()).toHaveLength(10)
})

test.each([
  ['above and below the end', [2, 5, 33]],
  ['only below the end', [28]],
  ['nearly all rows', rows(3, 33).map(({ id }) => id)],
])('shows every remaining row after other users have deleted some: %s', async (_, deleted) => {
  let all = rows(1, 35)
  const ask = async ({ pageNo, pageSize }: PageQuery) =>
    page(all.slice((pageNo - 1) * pageSize, pageNo * pageSize), all.length) as ApiResponse<PageResult<Row>>
  const list = effectScope().run(() => usePagedList<Row, Row>(ask))!
  await list.refresh()
  await list.loadMore()
  all = all.filter(({ id }) => !deleted.includes(id))
  while (await list.loadMore());
  const shown = list.items.value.map(({ id }) => id)
  expect(all.filter(({ id }) => !shown.includes(id))).toEqual([])
  expect(list.hasMore.value).toBe(false)
})

test.each([
  ['before the removal', true],
  ['after the removal', false],
])(
  'shows every remaining row if the user removes one during a request, and the backend replies with the state %s',
  async (_, isEarly) => {
    const { requests, list, ids } = createList()
    let serverRows = rows(1, 45)
    const answer = async (done: Promise<boolean>, known = serverRows) => {
      const { pageNo, pageSize, answer: reply } = requests.at(-1)!
      reply(page(known.slice((pageNo - 1) * pageSize, pageNo * pageSize), known.length))
      await Promise.race([done, new Promise((later) => setTimeout(later))])
    }
    await answer(list.refresh())
    await answer(list.loadMore())
    const more = list.loadMore()
    const before = serverRows
    serverRows = serverRows.filter(({ id }) => id !== 5)
    list.remove(5)
    await answer(more, isEarly ? before : serverRows)
    while (list.isLoadingMore.value || list.hasMore.value) {
      await answer(list.isLoadingMore.value ? more : list.loadMore())
    }
    expect(ids()).toEqual(serverRows.map(({ id }) => id))
  },
)

test('keeps the rows after the first 100 when the list is refreshed', async () => {
  const { list, ids, load } = createList({ pageSize: 50 })
  await load(list.refresh, page(rows(1, 50), 120))
  await load(list.loadMore, page(rows(51, 100), 120))
  await load(list.loadMore, page(rows(101, 120), 120))
  await load(list.refresh, page(rows(0, 99), 121))
  expect(ids()).toEqual(rows(0, 120).map(({ id }) => id))
})

test('shows cached rows until the backend replies, and keeps them after an error', async () => {
  const options: Parameters<typeof createList>[0] = { cache: createResponseCache('rows') }
  const first = createList(options)
  await first.load(first.list.refresh, page(rows(1, 3), 7))
  const { requests, list, ids } = createList(options)
  void list.refresh()
  expect([ids(), list.total.value]).toEqual([[1, 2, 3], 7])
  requests[0].fail({})
  await expect.poll(() => list.errorMessage.value).toBe('加载失败')
  expect([ids(), list.isKnown.value]).toEqual([[1, 2, 3], true])

  // The rows are removed if the user may no longer see them.
  void list.refresh()
  requests[1].fail(new RequestFailure(200, GONE, '只有宠物主人可以查看', null))
  await expect.poll(() => list.errorMessage.value).toBe('只有宠物主人可以查看')
  expect([ids(), list.isKnown.value, createResponseCache('rows').getCachedData()]).toEqual([[], false, null])
})

test.each<[string, (list: ReturnType<typeof createList>) => void]>([
  ['another user has signed in', () => saveLoginData({ userId: 2, accessToken: 'b' })],
  ['the page was closed', ({ scope }) => scope.stop()],
])('ignores a reply after %s', async (_, happens) => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const closedList = createList({ cache: createResponseCache('rows') })
  const done = closedList.list.refresh()
  happens(closedList)
  closedList.requests[0].answer(page(rows(1, 3), 3))
  expect(await done).toBe(false)
  expect(closedList.ids()).toEqual([])
  expect(createResponseCache('rows').getCachedData()).toBeUndefined()
})
