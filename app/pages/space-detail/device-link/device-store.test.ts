import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDeviceStore } from './device-store'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Store = ReturnType<typeof createDeviceStore>
const open = (values: Record<string, unknown>) => {
  const store = createDeviceStore()
  store.report('a', values)
  return store
}
const says = (store: Store, values: Record<string, unknown>) => void store.report('a', values)
const light = (store: Store) => store.shown('a', 'light_on')

test('an order is shown at once and stands against a device that obeys late; then the device has its say again', () => {
  const store = open({ light_on: false, fan_gear: 1 })
  const orders = [store.order('a', 'light_on', true), store.order('a', 'fan_gear', 3)]
  const shown = () => [light(store), store.shown('a', 'fan_gear')]
  expect(shown()).toEqual([true, 3])
  says(store, { light_on: false, fan_gear: 1 })
  orders.forEach((order) => order.taken())
  says(store, { light_on: false, fan_gear: 1 })
  expect(shown()).toEqual([true, 3])
  says(store, { light_on: 1, fan_gear: '3' })
  // Somebody else's hand.
  says(store, { light_on: false, fan_gear: 2 })
  expect(shown()).toEqual([false, 2])
})

test('an answer to an older question is no sign of obedience', () => {
  const store = open({ light_on: false })
  const answer = store.beginReading('a')
  says(store, { light_on: true })
  store.order('a', 'light_on', false).taken()
  answer([{ property: 'light_on', value: false }])
  says(store, { light_on: true })
  expect(light(store)).toBe(false)
})

test('a device that takes an order and does something else is believed after ten seconds', () => {
  const store = open({ light_on: false })
  store.order('a', 'light_on', true).taken()
  says(store, { light_on: false })
  vi.advanceTimersByTime(9999)
  expect(light(store)).toBe(true)
  vi.advanceTimersByTime(1)
  expect(light(store)).toBe(false)
})

test('of two quick taps the second holds its ground while the device still reports the first', () => {
  const store = open({ light_on: false })
  const on = store.order('a', 'light_on', true)
  const off = store.order('a', 'light_on', false)
  on.taken()
  says(store, { light_on: false })
  off.taken()
  says(store, { light_on: true })
  expect(light(store)).toBe(false)
})

// On, then off again; the outcomes come in any order.
test.each<[string, ('on' | 'off')[], Record<'on' | 'off', boolean>, boolean]>([
  ['both work', ['on', 'off'], { on: true, off: true }, false],
  ['both work, the first answers last', ['off', 'on'], { on: true, off: true }, false],
  ['only the first works', ['on', 'off'], { on: true, off: false }, true],
  ['only the first works and answers last', ['off', 'on'], { on: true, off: false }, true],
  ['only the second works and answers first', ['off', 'on'], { on: false, off: true }, false],
  ['none works', ['on', 'off'], { on: false, off: false }, false],
  ['none works, the first answers last', ['off', 'on'], { on: false, off: false }, false],
])('two orders in flight: %s', (_, answers, works, shown) => {
  const store = open({ light_on: false })
  const orders = { on: store.order('a', 'light_on', true), off: store.order('a', 'light_on', false) }
  for (const one of answers) {
    if (works[one]) orders[one].taken()
    else orders[one].refused()
  }
  expect(light(store)).toBe(shown)
  vi.advanceTimersByTime(10_000)
  expect(light(store)).toBe(shown)
})

test('a device that has said that it obeyed need not say it again', () => {
  const store = open({ light_on: false })
  const order = store.order('a', 'light_on', true)
  expect(order.isObeyed()).toBe(false)
  says(store, { light_on: true })
  says(store, { light_on: true })
  expect(order.isObeyed()).toBe(true)
})

test('answers count in the order of their questions, and what was reported since counts more', () => {
  const store = open({})
  const [first, second] = [store.beginReading('a'), store.beginReading('a')]
  says(store, { filter_gear: 5 })
  second([
    { property: 'fan_gear', value: 2 },
    { property: 'filter_gear', value: 1 },
  ])
  first([
    { property: 'fan_gear', value: 1 },
    { property: 'wave_gear', value: 1 },
  ])
  expect(['fan_gear', 'filter_gear'].map((id) => store.shown('a', id))).toEqual([2, 5])
})

test('each lamp has a light of its own: what was ordered of one says nothing of the next', () => {
  const store = open({ light_ctrl_sele_silent: 0, light_brightness: 30 })
  const brightness = () => store.shown('a', 'light_brightness')
  store.draft('a', 'light_brightness', 70)
  const lamp = store.order('a', 'light_ctrl_sele_silent', 1)
  lamp.taken({ light_brightness: 40 })
  expect(brightness()).toBe(40)
  says(store, { light_ctrl_sele_silent: 0, light_brightness: 30 })
  expect(brightness()).toBe(40)

  // Somebody else goes on to the third.
  says(store, { light_ctrl_sele_silent: 1 })
  store.draft('a', 'light_brightness', 70)
  says(store, { light_ctrl_sele_silent: 2, light_brightness: 10 })
  expect(brightness()).toBe(10)
})
