import { afterEach, expect, test, vi } from 'vitest'
import { createDataDir } from '../testing'
import { Store } from './store'
import { defineDailyLimit, createDailyLimit } from './daily-limit'

afterEach(() => void vi.useRealTimers())

test('ends a daily limit at midnight', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime('2027-03-10T23:30:00+08:00')
  const store = new Store(createDataDir())
  const tries = createDailyLimit(store, defineDailyLimit('written'), 300)
  tries.addToCount(1, 300)
  expect([tries.isLimitReached(1), tries.isLimitReached(2)]).toEqual([true, false])
  vi.setSystemTime('2027-03-11T07:00:00+08:00')
  expect(tries.isLimitReached(1)).toBe(false)
  await store.close()
})
