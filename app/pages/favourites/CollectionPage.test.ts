import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import CollectionPage from './CollectionPage.vue'

const PAGE = 'GET /app-api/product/favorite/page'
const DELETE = 'DELETE /app-api/product/favorite/delete'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => void vi.unstubAllGlobals())

/** Opens the page with `count` favourite products. The last one is a lamp. */
function open(count: number, overrides: Record<string, unknown> = {}) {
  const all = Array.from({ length: count }, (_, index) => ({
    id: index + 1,
    spuId: 500 + index,
    spuName: index === count - 1 ? 'Lamp' : `商品${index + 1}`,
    price: 100,
  }))
  const requests = stubBackend({
    [PAGE]: ({ query }: RecordedRequest) => {
      const [no, size] = [Number(query.pageNo), Number(query.pageSize)]
      return { code: 0, data: { list: all.slice((no - 1) * size, no * size), total: count } }
    },
    ...overrides,
  })
  const { host } = mountPage(CollectionPage)
  const names = () => [...host.querySelectorAll('article h2')].map((name) => name.textContent)
  return { requests, host, names }
}

test('also finds products that have not been loaded yet', async () => {
  const { host, names } = open(25)
  await vi.waitFor(() => expect(names()).toHaveLength(10))
  await tapButton('更多操作')
  await tapButton('搜索')
  const field = await vi.waitUntil(() => host.querySelector<HTMLInputElement>('input'))
  const search = (text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
  }
  search(' lamp ')
  await vi.waitFor(() => expect(names()).toEqual(['Lamp']))
  search('nowhere')
  await vi.waitFor(() => expect(host.textContent).toContain('未找到相关内容'))
  await tapButton('取消')
  await vi.waitFor(() => expect(names()).toHaveLength(25))
})

test('removes a product from the list only after the backend has removed it', async () => {
  const refusals = [{ code: 1004, msg: '请稍后再试' }, { code: 0 }]
  const { names, requests } = open(2, { [DELETE]: () => refusals.shift() })
  await vi.waitFor(() => expect(names()).toHaveLength(2))
  await tapButton('取消收藏')
  await tapButton('确定')
  await vi.waitFor(() => expect(document.body.textContent).toContain('请稍后再试'))
  expect(names()).toHaveLength(2)
  await tapButton('确定')
  await vi.waitFor(() => expect(names()).toEqual(['商品1']))
  expect(requests.filter(({ method }) => method === 'DELETE').map(({ body }) => body)).toEqual([
    { spuId: 501 },
    { spuId: 501 },
  ])
})
