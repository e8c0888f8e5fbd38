import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { loadThingModel, parseThingModel } from './thing-model'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const buildRoute = (product: string) => `GET /app-api/iot/device/product/${product}`
const light = { id: 'light_on', name: '照明' }

test.each([
  ['a list', { properties: [light] }],
  ['a record by id', { properties: { light_on: light } }],
  ['JSON text', JSON.stringify({ properties: [light] })],
])('parses a model whose properties are %s', (_, metadata) => {
  expect(parseThingModel(metadata)).toEqual({ properties: [light] })
})

test('requests each product only once', async () => {
  const calls = stubBackend({ [buildRoute('p1')]: { code: 0, data: { metadata: { properties: [light] } } } })
  const [firstModel, secondModel] = await Promise.all([loadThingModel('p1'), loadThingModel('p1')])
  vi.advanceTimersByTime(1000)
  expect(await loadThingModel('p1')).toBe(firstModel)
  expect(secondModel).toBe(firstModel)
  expect(firstModel).toEqual({ properties: [light], functions: [], events: [] })
  expect(calls).toHaveLength(1)
})

test('reuses an error for a short time and then tries again, and returns an empty model for invalid JSON', async () => {
  const replies: Record<string, unknown> = { [buildRoute('p2')]: new Error('offline') }
  const calls = stubBackend(replies)
  await expect(loadThingModel('p2')).rejects.toThrow()
  vi.advanceTimersByTime(50)
  await expect(loadThingModel('p2')).rejects.toThrow()
  expect(calls).toHaveLength(1)
  vi.advanceTimersByTime(50)
  replies[buildRoute('p2')] = { code: 0, data: { metadata: '{' } }
  expect(await loadThingModel('p2')).toEqual({ properties: [], functions: [], events: [] })
})
