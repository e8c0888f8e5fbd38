import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { $clearDictCache, $getDict, $getDictBatch, getDictResponse } from './dictionary'

const PATH = 'GET /app-api/system/dict-data/type'
const list = [{ label: '动物', value: '1', cssClass: '' }]
const DAY = 86_400_000

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('requests a dictionary once a day, even an empty one, and returns the old one if the request fails', async () => {
  const calls = stubBackend({
    [PATH]: ({ query }: { query: { type: string } }) => ({ code: 0, data: query.type === 'a' ? list : [] }),
  })
  expect(await $getDictBatch(['a', 'b'])).toEqual({ a: list, b: [] })
  vi.setSystemTime(Date.now() + DAY)
  expect(await getDictResponse('a')).toEqual({ code: 0, data: list })
  expect(await getDictResponse('b')).toEqual({ code: 1, data: [] })
  expect(calls).toHaveLength(2)
  vi.setSystemTime(Date.now() + 1)
  await $getDict('a')
  expect(calls).toHaveLength(3)
  vi.setSystemTime(Date.now() + DAY + 1)
  stubBackend({ [PATH]: new TypeError('dead') })
  expect(await $getDict('a')).toEqual(list)
})

test.each([
  ['an error reply', { code: 7 }],
  ['a reply without a list', { code: 0, data: 'x' }],
  ['a network error', new TypeError('dead')],
])('returns an empty list after %s, and does not cache it', async (_, answer) => {
  stubBackend({ [PATH]: answer })
  expect(await $getDict('a')).toEqual([])
  stubBackend({ [PATH]: { code: 0, data: list } })
  expect(await $getDict('a')).toEqual(list)
})

test('clears one dictionary or all of them, but no other data', () => {
  for (const key of ['dict_cache_a', 'dict_cache_b', 'dict_cache_c', 'other']) storage.set(key, 1)
  $clearDictCache('a')
  expect(storage.keys()).toHaveLength(3)
  $clearDictCache()
  expect(storage.keys()).toEqual(['other'])
})
