import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import type { ApiResponse, PageQuery, PageResult } from '../services/reply'
import { saveLoginData } from '../services/session'
import { usePagedList } from './usePagedList'

interface Row {
  id: number | string
  name?: string
}
type Reply = ApiResponse<PageResult<Row>>

const rows = (from: number, to: number): Row[] => Array.from({ length: to - from + 1 }, (_, i) => ({ id: from + i }))
const page = (list: Row[], total: number): Reply => ({ code: 0, data: { list, total } })

/** A list whose questions the test answers by hand. */
function setUp() {
  const asked: (PageQuery & { answer: (reply: Reply) => void; fail: (why: unknown) => void })[] = []
  const scope = effectScope()
  const list = scope.run(() =>
    usePagedList<Row>((query) => new Promise((answer, fail) => asked.push({ ...query, answer, fail }))),
  )!
  const ids = () => list.items.value.map(({ id }) => id)
  return { asked, scope, list, ids }
}

test('25 rows come in three pages, and nothing more is asked for', async () => {
  const { asked, list, ids } = setUp()
  for (const [load, from, to] of [
    [list.reload, 1, 10],
    [list.loadMore, 11, 20],
    [list.loadMore, 21, 25],
  ] as const) {
    const done = load()
    asked.at(-1)!.answer(page(rows(from, to), 25))
    expect(await done).toBe(true)
  }
  expect(await list.loadMore()).toBe(false)
  expect(asked.map(({ pageNo }) => pageNo)).toEqual([1, 2, 3])
  expect(ids()).toEqual(rows(1, 25).map(({ id }) => id))
  expect(list.hasMore.value).toBe(false)

  void list.refresh()
  expect(asked.at(-1)).toMatchObject({ pageNo: 1, pageSize: 30 })
})

test('the newest question wins, whichever answer comes last', async () => {
  const { asked, list, ids } = setUp()
  const cats = list.reload()
  list.clear()
  const fish = list.reload()
  asked[1].answer(page([{ id: 'fish' }], 1))
  expect(await fish).toBe(true)
  asked[0].answer(page([{ id: 'cat' }], 1))
  expect(await cats).toBe(false)
  expect(ids()).toEqual(['fish'])

  const late = list.reload()
  void list.reload()
  asked[2].fail(new Error('a failure that is nobody’s any more'))
  expect(await late).toBe(false)
  expect(list.isLoading.value).toBe(true)
})

test('a failed page is asked for again, and the list stays', async () => {
  const { asked, list, ids } = setUp()
  const first = list.reload()
  asked[0].answer(page(rows(1, 10), 12))
  await first
  const refused = list.loadMore()
  asked[1].answer({})
  await expect(refused).rejects.toEqual({})
  expect([ids().length, list.hasFailed.value]).toEqual([10, true])

  const again = list.loadMore()
  expect([asked[2].pageNo, list.hasFailed.value]).toEqual([2, false])
  // Somebody has added a row at the top meanwhile: the last one of page 1 comes again, renamed.
  asked[2].answer(page([{ id: '10', name: 'new' }, { id: 11 }, { id: 12 }], 13))
  expect(await again).toBe(true)
  expect(ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, '10', 11, 12])
  expect(list.items.value[9].name).toBe('new')
})

test.each<[string, (list: ReturnType<typeof setUp>) => void]>([
  ['another user has signed in', () => saveLoginData({ userId: 2, accessToken: 'b' })],
  ['the page is gone', ({ scope }) => scope.stop()],
])('an answer counts for nobody once %s', async (_, happens) => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const one = setUp()
  const done = one.list.reload()
  happens(one)
  one.asked[0].answer(page(rows(1, 3), 3))
  expect(await done).toBe(false)
  expect(one.ids()).toEqual([])
})
