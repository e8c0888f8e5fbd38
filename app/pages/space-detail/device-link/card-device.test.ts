import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDelayedReplies, createDeviceRecord, createTestSpace } from './testing'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const advanceTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const SPINNER = { type: 'loading', centered: true }
const SET_A = 'POST /app-api/iot/device/a/property/set'
const FEED = 'POST /app-api/iot/device/instance/a/function/execute_feeding'

async function open() {
  const space = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  space.values.a = { heater_on: false }
  const link = space.connectToDevices()
  const card = link.addCard({ id: 'switch', supportsProduct: () => true })
  await link.setDevices(space.devices)
  const setHeater = (isOn: boolean, otherOptions = {}) =>
    card.runOperation((device) => device.setProperty('heater_on', isOn), {
      lock: { name: 'heater_on', releaseDelay: 2000 },
      successToast: '加热棒已开启',
      getErrorToast: (message) => message || '操作失败',
      ...otherOptions,
    })
  return { space, card, setHeater, takeToasts: () => space.toasts.splice(0) }
}

test('shows the first refusal that applies, and sends nothing', async () => {
  const { space, setHeater, takeToasts } = await open()
  expect(
    await setHeater(true, {
      refusals: [
        [false, '一'],
        [true, '二'],
        [true, '三'],
      ],
    }),
  ).toBe(false)
  expect(takeToasts()).toEqual([{ title: '二', type: 'warning', simple: true }])
  expect(space.getPropertyWrites()).toEqual([])
})

test('shows a new value immediately, and refuses another command until the lock is released', async () => {
  const { space, card, setHeater, takeToasts } = await open()
  const slowReply = createDelayedReplies()
  space.replies[SET_A] = slowReply.waitForReply
  const done = setHeater(true)
  expect(card.getValue('heater_on')).toBe(true)
  expect(await setHeater(false)).toBe(false)
  expect(takeToasts()).toEqual([SPINNER, { title: '操作进行中...', type: 'info', simple: true }])
  await advanceTime(0)
  slowReply.sendReply(0, { code: 0 })
  expect(await done).toBe(true)
  expect(takeToasts()).toEqual([{ title: '加热棒已开启', type: 'success', centered: true }])
  await advanceTime(1999)
  expect(card.isOperationLocked('heater_on')).toBe(true)
  // The lock only applies to one device.
  await card.selectDevice('b')
  void setHeater(true)
  await advanceTime(1)
  await card.selectDevice('a')
  void setHeater(false)
  await advanceTime(0)
  expect(space.getPropertyWrites()).toEqual([
    ['a', 'heater_on', true],
    ['b', 'heater_on', true],
    ['a', 'heater_on', false],
  ])
})

test.each([
  ["the backend's message", { code: 1001, msg: '设备忙' }, '设备忙'],
  ['the default message if the reply has none', { code: 500 }, '操作失败'],
  ['the default message if there is no network', new Error('Failed to fetch'), '操作失败'],
])('after a failed command, shows the old value and %s', async (_, reply, message) => {
  const { space, card, setHeater, takeToasts } = await open()
  space.replies[SET_A] = reply
  await setHeater(true)
  expect(takeToasts().at(-1)).toEqual({ title: message, type: 'error', simple: true })
  expect(card.getValue('heater_on')).toBe(false)
})

test('treats a command as successful if only its reply was lost and the device reports the new value', async () => {
  const { space, card, setHeater, takeToasts } = await open()
  space.replies[SET_A] = () => {
    space.values.a = { heater_on: true }
    throw new TypeError('Failed to fetch')
  }
  expect(await setHeater(true)).toBe(true)
  expect(takeToasts().at(-1)).toMatchObject({ title: '加热棒已开启' })
  expect(card.getValue('heater_on')).toBe(true)
})

test('calls a function after confirmation, on the device that was selected before, and shows the result', async () => {
  const { space, card, takeToasts } = await open()
  const feed = () =>
    card.runOperation((device) => device.callFunction('execute_feeding', { times: 3 }), {
      question: { title: '立即喂食', content: '确定要喂食 3 份吗？' },
      lock: { name: 'execute_feeding', releaseDelay: 3000, delayFrom: 'start' },
      successToast: ({ data }) => `喂食成功 ${data!.length} 份`,
      getErrorToast: (message) => message || '喂食失败',
    })
  space.showConfirm.mockResolvedValueOnce(false)
  expect(await feed()).toBe(false)
  space.replies[FEED] = { code: 0, data: [{}, {}, {}] }
  const feeding = feed()
  void card.selectDevice('b')
  expect(await feeding).toBe(true)
  expect(space.requests.find(({ path }) => path.endsWith('execute_feeding'))).toMatchObject({ body: { times: 3 } })
  await card.selectDevice('a')
  await advanceTime(3000)
  space.replies[FEED] = { code: 1001, msg: '余粮不足' }
  expect(await feed()).toBe(false)
  expect(
    takeToasts()
      .map((toast) => toast.title)
      .filter(Boolean),
  ).toEqual(['喂食成功 3 份', '余粮不足'])
})

test('keeps the lock until a slow device has replied', async () => {
  const { space, card } = await open()
  const slowReply = createDelayedReplies()
  space.replies[FEED] = slowReply.waitForReply
  const feeding = card.runOperation((device) => device.callFunction('execute_feeding', { times: 1 }), {
    lock: { name: 'execute_feeding', releaseDelay: 3000, delayFrom: 'start' },
  })
  await advanceTime(5000)
  expect(card.isOperationLocked('execute_feeding')).toBe(true)
  slowReply.sendReply(0, { code: 0, data: [] })
  await feeding
  await advanceTime(1)
  expect(card.isOperationLocked('execute_feeding')).toBe(false)
})

test('writes a value after the reply to the previous one, or after three seconds, and skips outdated values', async () => {
  const { space, card } = await open()
  const slowReply = createDelayedReplies()
  space.replies[SET_A] = slowReply.waitForReply
  const written = () => space.getPropertyWrites().map(([, , value]) => value)
  const outcomes = Promise.allSettled([1, 2, 3].map((value) => card.setProperty('light_color', value)))
  await advanceTime(0)
  expect(written()).toEqual([1])
  slowReply.sendReply(0, { code: 1001, msg: '设备忙' })
  await advanceTime(0)
  expect(written()).toEqual([1, 3])
  const last = card.setProperty('light_color', 4)
  await advanceTime(2999)
  expect(written()).toEqual([1, 3])
  await advanceTime(1)
  expect(written()).toEqual([1, 3, 4])
  slowReply.sendReply(2, { code: 0 })
  slowReply.sendReply(1, { code: 0 })
  await last
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
  expect(card.getValue('light_color')).toBe('#000004')
})

test.each<[first: [string, unknown], next: [string, unknown], undone: Record<string, unknown>]>([
  [['heater_on', true], ['heater_on', false], { heater_on: true }],
  [['favorite_color_index', 2], ['light_color', 5], { favorite_color_index: 2, light_color: 0xff8a5c }],
])('when %o arrives later than the newer %o, writes the newer value again', async (first, next, overwrittenValues) => {
  const { space, card } = await open()
  const slowReply = createDelayedReplies()
  const arrive = space.replies[SET_A]
  space.replies[SET_A] = slowReply.waitForReply
  void card.setProperty(...first)
  await advanceTime(0)
  space.replies[SET_A] = arrive
  const last = card.setProperty(...next)
  await advanceTime(3000)
  await last
  space.values.a = overwrittenValues
  slowReply.sendReply(0, { code: 0 })
  await advanceTime(100)
  expect(space.getPropertyWrites()).toEqual([first, next, next].map((command) => ['a', ...command]))
  expect(space.values.a).toMatchObject({ [next[0]]: next[1] })
})

test('does not write a refused value again when an earlier one arrives late', async () => {
  const { space, card } = await open()
  const slowReply = createDelayedReplies()
  space.replies[SET_A] = slowReply.waitForReply
  void card.setProperty('heater_on', true)
  const last = card.setProperty('heater_on', false).catch(() => 'refused')
  await advanceTime(3000)
  slowReply.sendReply(1, { code: 1001, msg: '设备忙' })
  expect(await last).toBe('refused')
  space.values.a = { heater_on: true }
  slowReply.sendReply(0, { code: 0 })
  await advanceTime(100)
  expect(space.getPropertyWrites()).toHaveLength(2)
})

test.each([
  ['light_ctrl_sele_silent', 1, 'light_on', false],
  ['light_on', false, 'light_ctrl_sele_silent', 1],
])('waits for the reply to %s, so that the next command applies to the right lamp', async (...commands) => {
  const { space, card } = await open()
  const slowReply = createDelayedReplies()
  space.replies[SET_A] = slowReply.waitForReply
  const [first, before, then, after] = commands
  const outcomes = Promise.allSettled([card.setProperty(first, before), card.setProperty(then, after)])
  await advanceTime(5000)
  expect(space.getPropertyWrites()).toEqual([['a', first, before]])
  slowReply.sendReply(0, { code: 1001, msg: '设备忙' })
  await advanceTime(0)
  // If the selection of a lamp fails, the next light command is not sent, because it would change another lamp.
  const isSent = first === 'light_on'
  expect(space.getPropertyWrites()).toHaveLength(isSent ? 2 : 1)
  if (isSent) slowReply.sendReply(1, { code: 0 })
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', isSent ? 'fulfilled' : 'rejected'])
})
