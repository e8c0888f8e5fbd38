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

/** A list whose questions the test answers by hand. */
function setUp(options: Parameters<typeof usePagedList<Row, Row>>[1] = {}) {
  const asked: (PageQuery & { answer: (reply: Reply) => void; fail: (why: unknown) => void })[] = []
  const scope = effectScope()
  const ask = (query: PageQuery) => new Promise<Reply>((answer, fail) => asked.push({ ...query, answer, fail }))
  const list = scope.run(() => usePagedList<Row, Row>(ask, options))!
  const ids = () => list.items.value.map(({ id }) => id)
  /** Loads and answers at once. */
  async function load(how: () => Promise<boolean>, reply: Reply) {
    const done = how()
    asked.at(-1)!.answer(reply)
    return done
  }
  return { asked, scope, list, ids, load }
}

test.each<[string, (from: number, to: number) => Reply]>([
  ['its total', (from, to) => page(rows(from, to), 25)],
  ['a short page', (from, to) => ({ code: 0, data: rows(from, to) })],
  ['a short page within a page', (from, to) => ({ code: 0, data: { data: { list: rows(from, to) } } as never })],
])('25 rows come in three pages, and %s ends the list', async (_, reply) => {
  const { asked, list, ids, load } = setUp()
  expect(await load(list.refresh, reply(1, 10))).toBe(true)
  expect(await load(list.loadMore, reply(11, 20))).toBe(true)
  expect(await load(list.loadMore, reply(21, 25))).toBe(true)
  expect(await list.loadMore()).toBe(false)
  expect(asked.map(({ pageNo }) => pageNo)).toEqual([1, 2, 3])
  expect(ids()).toEqual(rows(1, 25).map(({ id }) => id))

  void list.refresh()
  expect(asked.at(-1)).toMatchObject({ pageNo: 1, pageSize: 30 })
})

test('the newest question wins, whichever answer comes last', async () => {
  const { asked, list, ids } = setUp()
  const early = list.refresh()
  const late = list.refresh()
  asked[1].answer(page([{ id: 'new' }], 1))
  expect(await late).toBe(true)
  asked[0].answer(page([{ id: 'old' }], 1))
  expect(await early).toBe(false)
  expect(ids()).toEqual(['new'])
})

test('another choice starts over, and a failure leaves none of the old rows there', async () => {
  const kind = ref('cats')
  const { asked, list, ids, load } = setUp({ choice: () => kind.value })
  await load(list.refresh, page(rows(1, 10), 12))
  kind.value = 'fish'
  await nextTick()
  expect([asked.length, list.isKnown.value, list.hasMore.value]).toEqual([2, false, false])
  asked[1].fail(new Error('今天休息'))
  await expect.poll(() => list.trouble.value).toBe('今天休息')
  expect(ids()).toEqual([])
})

test('a failed page is asked for again, and the list stays', async () => {
  const { asked, list, ids, load } = setUp()
  await load(list.refresh, page(rows(1, 10), 12))
  expect(await load(list.loadMore, {})).toBe(false)
  expect([ids().length, list.troubleWithMore.value, list.trouble.value]).toEqual([10, '加载失败', ''])

  // Somebody has added a row at the top meanwhile: the last one of page 1 comes again, renamed.
  expect(await load(list.loadMore, page([{ id: '10', name: 'new' }, { id: 11 }, { id: 12 }], 13))).toBe(true)
  expect(asked[2].pageNo).toBe(2)
  expect(ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, '10', 11, 12])
  expect(list.items.value[9].name).toBe('new')
})

test('an answer that was on its way does not undo what the user has changed', async () => {
  const { asked, list, ids, load } = setUp()
  await load(list.refresh, page(rows(1, 10), 25))
  const late = list.refresh()
  list.change('2', { name: 'Momo' })
  list.remove(3)
  asked[1].answer(page(rows(1, 10), 25))
  await late
  expect(ids()).toEqual([1, 2, 4, 5, 6, 7, 8, 9, 10])
  expect([list.items.value[1].name, list.total.value]).toEqual(['Momo', 24])

  // Row 11 has moved up onto the first page.
  await load(list.loadMore, page([...rows(1, 2), ...rows(4, 11)], 24))
  expect(asked[2].pageNo).toBe(1)
  expect(ids()).toHaveLength(10)
})

test.each([
  ['above and below', [2, 5, 33]],
  ['only further down', [28]],
  ['nearly all', rows(3, 33).map(({ id }) => id)],
])('whatever others delete meanwhile, %s, nobody else is left out', async (_, deleted) => {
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
  ['before', true],
  ['after', false],
])('a row removed while the next page is on its way costs no other, counted %s it left', async (_, isEarly) => {
  const { asked, list, ids } = setUp()
  let held = rows(1, 45)
  const answer = async (done: Promise<boolean>, known = held) => {
    const { pageNo, pageSize, answer: reply } = asked.at(-1)!
    reply(page(known.slice((pageNo - 1) * pageSize, pageNo * pageSize), known.length))
    await Promise.race([done, new Promise((later) => setTimeout(later))])
  }
  await answer(list.refresh())
  await answer(list.loadMore())
  const more = list.loadMore()
  const before = held
  held = held.filter(({ id }) => id !== 5)
  list.remove(5)
  await answer(more, isEarly ? before : held)
  while (list.isLoadingMore.value || list.hasMore.value) {
    await answer(list.isLoadingMore.value ? more : list.loadMore())
  }
  expect(ids()).toEqual(held.map(({ id }) => id))
})

test('what lies beyond the largest page keeps its place when the list is brought up to date', async () => {
  const { list, ids, load } = setUp({ pageSize: 50 })
  await load(list.refresh, page(rows(1, 50), 120))
  await load(list.loadMore, page(rows(51, 100), 120))
  await load(list.loadMore, page(rows(101, 120), 120))
  await load(list.refresh, page(rows(0, 99), 121))
  expect(ids()).toEqual(rows(0, 120).map(({ id }) => id))
})

test('the phone’s copy stands until the backend answers, also while it does not', async () => {
  const options = { copy: createResponseCache('rows') }
  const first = setUp(options)
  await first.load(first.list.refresh, page(rows(1, 3), 7))
  const { asked, list, ids } = setUp(options)
  void list.refresh()
  expect([ids(), list.total.value]).toEqual([[1, 2, 3], 7])
  asked[0].fail({})
  await expect.poll(() => list.trouble.value).toBe('加载失败')
  expect([ids(), list.isKnown.value]).toEqual([[1, 2, 3], true])

  // Somebody else's pictures do not stay with whoever may no longer see them.
  void list.refresh()
  asked[1].fail(new RequestFailure(200, GONE, '只有宠物主人可以查看', null))
  await expect.poll(() => list.trouble.value).toBe('只有宠物主人可以查看')
  expect([ids(), list.isKnown.value, createResponseCache('rows').get()]).toEqual([[], false, null])
})

test.each<[string, (list: ReturnType<typeof setUp>) => void]>([
  ['another user has signed in', () => saveLoginData({ userId: 2, accessToken: 'b' })],
  ['the page is gone', ({ scope }) => scope.stop()],
])('an answer counts for nobody once %s', async (_, happens) => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const one = setUp({ copy: createResponseCache('rows') })
  const done = one.list.refresh()
  happens(one)
  one.asked[0].answer(page(rows(1, 3), 3))
  expect(await done).toBe(false)
  expect(one.ids()).toEqual([])
  expect(createResponseCache('rows').get()).toBeUndefined()
})
