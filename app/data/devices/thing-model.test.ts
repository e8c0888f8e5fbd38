import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { loadThingModel, readThingModel } from './thing-model'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const path = (product: string) => `GET /app-api/iot/device/product/${product}`
const light = { id: 'light_on', name: '照明' }

test.each([
  ['a list', { properties: [light] }],
  ['a record by id', { properties: { light_on: light } }],
  ['JSON text', JSON.stringify({ properties: [light] })],
])('reads a model whose properties are %s', (_, metadata) => {
  expect(readThingModel(metadata)).toEqual({ properties: [light] })
})

test('a product is asked for once, however many want to know', async () => {
  const calls = stubBackend({ [path('p1')]: { code: 0, data: { metadata: { properties: [light] } } } })
  const [one, other] = await Promise.all([loadThingModel('p1'), loadThingModel('p1')])
  vi.advanceTimersByTime(1000)
  expect(await loadThingModel('p1')).toBe(one)
  expect(other).toBe(one)
  expect(one).toEqual({ properties: [light], functions: [], events: [] })
  expect(calls).toHaveLength(1)
})

test('a failure is shared for a moment and then forgotten; a model that is no JSON counts as empty', async () => {
  const answers: Record<string, unknown> = { [path('p2')]: new Error('offline') }
  const calls = stubBackend(answers)
  await expect(loadThingModel('p2')).rejects.toThrow()
  vi.advanceTimersByTime(50)
  await expect(loadThingModel('p2')).rejects.toThrow()
  expect(calls).toHaveLength(1)
  vi.advanceTimersByTime(50)
  answers[path('p2')] = { code: 0, data: { metadata: '{' } }
  expect(await loadThingModel('p2')).toEqual({ properties: [], functions: [], events: [] })
})
