import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDeviceValueStore } from './device-store'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Store = ReturnType<typeof createDeviceValueStore>
const createStore = (values: Record<string, unknown>) => {
  const store = createDeviceValueStore()
  store.setReportedValues('a', values)
  return store
}
const report = (store: Store, values: Record<string, unknown>) => void store.setReportedValues('a', values)
const getLight = (store: Store) => store.getShownValue('a', 'light_on')

test('shows a chosen value until the device has reported it, then shows what the device reports', () => {
  const store = createStore({ light_on: false, fan_gear: 1 })
  const commands = [store.createPendingCommand('a', 'light_on', true), store.createPendingCommand('a', 'fan_gear', 3)]
  const getShownValues = () => [getLight(store), store.getShownValue('a', 'fan_gear')]
  expect(getShownValues()).toEqual([true, 3])
  report(store, { light_on: false, fan_gear: 1 })
  commands.forEach((command) => command.markCommandAccepted())
  report(store, { light_on: false, fan_gear: 1 })
  expect(getShownValues()).toEqual([true, 3])
  report(store, { light_on: 1, fan_gear: '3' })
  // Another phone changes the values.
  report(store, { light_on: false, fan_gear: 2 })
  expect(getShownValues()).toEqual([false, 2])
})

test('ignores the reply to a request that was sent before the command', () => {
  const store = createStore({ light_on: false })
  const requestTime = store.getRequestTime()
  report(store, { light_on: true })
  store.createPendingCommand('a', 'light_on', false).markCommandAccepted()
  store.saveRequestedValues('a', [{ property: 'light_on', value: false }], requestTime)
  report(store, { light_on: true })
  expect(getLight(store)).toBe(false)
})

test('shows the reported value again if the device has not executed a command after ten seconds', () => {
  const store = createStore({ light_on: false })
  store.createPendingCommand('a', 'light_on', true).markCommandAccepted()
  report(store, { light_on: false })
  vi.advanceTimersByTime(9999)
  expect(getLight(store)).toBe(true)
  vi.advanceTimersByTime(1)
  expect(getLight(store)).toBe(false)
})

test('shows the second of two quick commands while the device still reports the first', () => {
  const store = createStore({ light_on: false })
  const on = store.createPendingCommand('a', 'light_on', true)
  const off = store.createPendingCommand('a', 'light_on', false)
  on.markCommandAccepted()
  report(store, { light_on: false })
  off.markCommandAccepted()
  report(store, { light_on: true })
  expect(getLight(store)).toBe(false)
})

// The light is switched on and then off again. The replies arrive in any order.
test.each<[string, ('on' | 'off')[], Record<'on' | 'off', boolean>, boolean]>([
  ['both work', ['on', 'off'], { on: true, off: true }, false],
  ['both work, the first answers last', ['off', 'on'], { on: true, off: true }, false],
  ['only the first works', ['on', 'off'], { on: true, off: false }, true],
  ['only the first works and answers last', ['off', 'on'], { on: true, off: false }, true],
  ['only the second works and answers first', ['off', 'on'], { on: false, off: true }, false],
  ['none works', ['on', 'off'], { on: false, off: false }, false],
  ['none works, the first answers last', ['off', 'on'], { on: false, off: false }, false],
])('handles two commands without a reply: %s', (_, repliesInOrder, isAccepted, shown) => {
  const store = createStore({ light_on: false })
  const commands = {
    on: store.createPendingCommand('a', 'light_on', true),
    off: store.createPendingCommand('a', 'light_on', false),
  }
  for (const command of repliesInOrder) {
    if (isAccepted[command]) commands[command].markCommandAccepted()
    else commands[command].markCommandRefused()
  }
  expect(getLight(store)).toBe(shown)
  vi.advanceTimersByTime(10_000)
  expect(getLight(store)).toBe(shown)
})

test('remembers that a device has confirmed a command before the reply arrived', () => {
  const store = createStore({ light_on: false })
  const command = store.createPendingCommand('a', 'light_on', true)
  expect(command.areCommandValuesReported()).toBe(false)
  report(store, { light_on: true })
  report(store, { light_on: true })
  expect(command.areCommandValuesReported()).toBe(true)
})

test('uses the reply to the latest request, and prefers values that were reported since', () => {
  const store = createStore({})
  const [firstRequestTime, secondRequestTime] = [store.getRequestTime(), store.getRequestTime()]
  report(store, { filter_gear: 5 })
  const firstReply = [
    { property: 'fan_gear', value: 1 },
    { property: 'wave_gear', value: 1 },
  ]
  const secondReply = [
    { property: 'fan_gear', value: 2 },
    { property: 'filter_gear', value: 1 },
  ]
  store.saveRequestedValues('a', secondReply, secondRequestTime)
  store.saveRequestedValues('a', firstReply, firstRequestTime)
  expect(['fan_gear', 'filter_gear'].map((id) => store.getShownValue('a', id))).toEqual([2, 5])
})

test('removes the values chosen for one lamp when another lamp is selected', () => {
  const store = createStore({ light_ctrl_sele_silent: 0, light_brightness: 30 })
  const getBrightness = () => store.getShownValue('a', 'light_brightness')
  store.showUnsentValue('a', 'light_brightness', 70)
  const lamp = store.createPendingCommand('a', 'light_ctrl_sele_silent', 1)
  lamp.markCommandAccepted({ light_brightness: 40 })
  expect(getBrightness()).toBe(40)
  report(store, { light_ctrl_sele_silent: 0, light_brightness: 30 })
  expect(getBrightness()).toBe(40)

  // Another phone selects the third lamp.
  report(store, { light_ctrl_sele_silent: 1 })
  store.showUnsentValue('a', 'light_brightness', 70)
  report(store, { light_ctrl_sele_silent: 2, light_brightness: 10 })
  expect(getBrightness()).toBe(10)
})
