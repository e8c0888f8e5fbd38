import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { delayed, device, openHome } from './testing'
import type { DeviceLink, Operation } from './types'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const SPINNER = { type: 'loading', centered: true }
const SET_A = 'POST /app-api/iot/device/a/property/set'

async function openDevices() {
  const home = openHome([device('a'), device('b')])
  home.values.a = { light_on: false, fan_on: false }
  const link = home.openLink()
  await link.takeDevices(home.devices)
  return { home, link }
}

const switchLight = (link: DeviceLink, on: boolean): Operation => ({
  module: 'light',
  refusals: [
    [link.busy.isTogglingLight],
    [!link.isModuleOnline('light'), '设备离线，无法操作'],
    [!link.hasProperty('light_on') && on, '设备不支持灯光控制'],
  ],
  lock: { flag: 'isTogglingLight', release: 2000 },
  marks: true,
  shows: { lightStatus: on },
  send: () => link.writeDeviceProperty('light_on', on, 'a'),
  success: { type: 'light', switchState: on },
  failure: (message) => message || '操作失败',
})

test('the first refusal that holds is told, and nothing is sent', async () => {
  const { home, link } = await openDevices()
  expect(await link.operate(switchLight(link, true))).toBe(false)
  expect(home.toasts).toEqual([{ message: '设备不支持灯光控制', type: 'warning', simple: true }])
  expect(home.writes()).toEqual([])
})

test('an operation locks, sends in the same moment, shows its outcome and lets go', async () => {
  const { home, link } = await openDevices()
  const slow = delayed()
  home.answers[SET_A] = slow.answer
  const done = link.operate({ ...switchLight(link, true), refusals: [] })
  expect(home.writes()).toMatchObject([{ body: { propertyId: 'light_on', value: true } }])
  expect(home.toasts).toEqual([SPINNER])
  expect(await link.operate(switchLight(link, false))).toBe(false)
  await pass(0)
  slow.reply(0, { code: 0 })
  expect(await done).toBe(true)
  expect(link.cards.lightStatus).toBe(true)
  expect(home.toasts).toEqual([SPINNER, { type: 'light', switchState: true }])
  await pass(1999)
  expect(link.busy.isTogglingLight).toBe(true)
  await pass(1)
  expect(link.busy.isTogglingLight).toBe(false)
})

test.each([
  ['what the backend says', { code: 1001, msg: '设备忙' }, '设备忙'],
  ['its own text when the user was told already', { code: 500 }, '操作失败'],
  ['its own text without a network', new Error('Failed to fetch'), '操作失败'],
])('a failure tells %s', async (_, answer, message) => {
  const { home, link } = await openDevices()
  home.answers[SET_A] = answer
  await link.operate({ ...switchLight(link, true), refusals: [] })
  expect(home.toasts.at(-1)).toEqual({ message, type: 'error', simple: true })
  expect(link.cards.lightStatus).toBe(false)
})

test('an operation whose answer was lost may have worked: the device is asked', async () => {
  const { home, link } = await openDevices()
  link.resume()
  home.answers[SET_A] = new Error('Failed to fetch')
  await link.operate({ ...switchLight(link, true), refusals: [] })
  home.values.a.light_on = true
  await pass(2000)
  expect(link.cards.lightStatus).toBe(true)
})

test('a question comes before the deed; the lock may run from its start', async () => {
  const { home, link } = await openDevices()
  const send = vi.fn(async () => {})
  const feed: Operation = {
    module: 'feeding',
    ask: { title: '立即喂食', content: '确定要喂食 1 份吗？' },
    lock: { flag: 'isFeeding', release: 3000, from: 'start' },
    send,
    success: '喂食成功 1 份',
  }
  home.showConfirm.mockResolvedValueOnce(false)
  expect(await link.operate(feed)).toBe(false)
  expect(send).not.toHaveBeenCalled()

  send.mockImplementationOnce(() => pass(3000) as Promise<never>)
  await link.operate(feed)
  expect(link.busy.isFeeding).toBe(false)
  expect(home.toasts).toEqual([SPINNER, { message: '喂食成功 1 份', type: 'success', centered: true }])
})

// Two taps, on and then off, each written to a property of its own; the outcomes come in any order.
test.each([
  ['both work', [0, 1], [true, true], false],
  ['both work, the first answers last', [1, 0], [true, true], false],
  ['only the first works', [0, 1], [true, false], true],
  ['only the first works and answers last', [1, 0], [true, false], true],
  ['only the second works and answers first', [1, 0], [false, true], false],
  ['none works', [0, 1], [false, false], false],
  ['none works, the first answers last', [1, 0], [false, false], false],
])('shown at once and taken back: %s', async (_, order, works, shown) => {
  const { home, link } = await openDevices()
  const slow = delayed()
  home.answers[SET_A] = slow.answer
  const turn = (on: boolean) =>
    link.operate({
      module: 'fan',
      shows: { fanOn: on },
      atOnce: true,
      send: () => link.writeDeviceProperty(on ? 'fan_on' : 'fan_off', true, 'a'),
    })
  const taps = [turn(true)]
  expect(link.cards.fanOn).toBe(true)
  taps.push(turn(false))
  expect(link.cards.fanOn).toBe(false)
  await pass(0)
  for (const index of order) {
    slow.reply(index, works[index] ? { code: 0 } : { code: 1001, msg: '' })
    await taps[index]
  }
  expect(link.cards.fanOn).toBe(shown)
})

test('a value waits for the one before it, but not for ever; of those that wait only the newest is written', async () => {
  const { home, link } = await openDevices()
  const slow = delayed()
  home.answers[SET_A] = slow.answer
  const written = () => home.writes().map(({ body }) => (body as { value: unknown }).value)
  const write = (value: number) => link.writeDeviceProperty('light_color', value, 'a')
  const outcomes = Promise.allSettled([1, 2, 3].map(write))
  await pass(0)
  expect(written()).toEqual([1])
  slow.reply(0, { code: 1001, msg: '设备忙' })
  await pass(0)
  expect(written()).toEqual([1, 3])
  const last = write(4)
  await pass(2999)
  expect(written()).toEqual([1, 3])
  await pass(1)
  expect(written()).toEqual([1, 3, 4])
  slow.reply(2, { code: 0 })
  slow.reply(1, { code: 0 })
  await last
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
  expect(link.devicePropertiesMap.a.light_color).toBe(4)
})

test('an outcome does not reach a card that went to another device', async () => {
  const { home, link } = await openDevices()
  home.values.b = { light_on: false }
  const slow = delayed()
  home.answers[SET_A] = slow.answer
  const done = link.operate({ ...switchLight(link, true), refusals: [] })
  await link.handleComponentDeviceSelect(home.devices[1], 'light')
  slow.reply(0, { code: 0 })
  await done
  expect(link.cards.lightStatus).toBe(false)
  expect(link.devicePropertiesMap.a.light_on).toBe(true)
})

test('a card may show what the reply says; a reply that says nothing is a silent failure', async () => {
  const { home, link } = await openDevices()
  const chooseLamp = () =>
    link.operate({
      module: 'light',
      shows: ({ data }) => (data?.[0] ? { lightStatus: data[0].light_on === true, lightCtrlSeleSilent: 1 } : null),
      send: () => link.writeDeviceProperty('light_ctrl_sele_silent', 1, 'a'),
    })
  home.answers[SET_A] = { code: 0, data: [{ light_on: true }] }
  expect(await chooseLamp()).toBe(true)
  expect(link.cards).toMatchObject({ lightStatus: true, lightCtrlSeleSilent: 1 })
  home.answers[SET_A] = { code: 0 }
  expect(await chooseLamp()).toBe(false)
  expect(home.toasts).toEqual([SPINNER, 'hide', SPINNER, 'hide'])
})

test('a function reports through its caller, else by itself', async () => {
  const { home, link } = await openDevices()
  const path = 'POST /app-api/iot/device/instance/a/function/sunrise'
  home.answers[path] = { code: 0, data: [] }
  await link.handleFunctionExecute({ functionId: 'sunrise' })
  expect(home.toasts).toEqual([SPINNER, { message: '功能执行成功', type: 'success', centered: true }])

  const onSuccess = vi.fn()
  const onError = vi.fn()
  await link.handleFunctionExecute({ functionId: 'sunrise', deviceId: 'a', onSuccess, onError })
  home.answers[path] = { code: 1001, msg: '设备忙' }
  await link.handleFunctionExecute({ functionId: 'sunrise', deviceId: 'a', onSuccess, onError })
  expect(onSuccess.mock.calls).toMatchObject([[{ code: 0 }]])
  expect(onError.mock.calls).toEqual([['设备忙']])
  expect(home.toasts.slice(2)).toEqual([SPINNER, 'hide', SPINNER, 'hide'])
})
