import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DeviceLink } from './device-link'
import {
  createDelayedReplies,
  createDeviceRecord,
  FakeDeviceSocket,
  createThingModel,
  createTestSpace,
} from './testing'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const advanceTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const REPORT = '/device/tank/a/properties/report'
const LIGHT_CARD = { id: 'light', supportsProduct: () => true }

/** Connects to the devices like the space page does, with a card that can control any device. */
async function openSpace(space: ReturnType<typeof createTestSpace>) {
  const link = space.connectToDevices()
  const card = link.addCard(LIGHT_CARD)
  link.resumeUpdates()
  await link.setDevices(space.devices)
  FakeDeviceSocket.newest.acceptConnection()
  return { link, card }
}
const closeSpace = (link: DeviceLink) => (link.pauseUpdates(), link.stopUpdates())
const getSentTopics = ({ sent }: FakeDeviceSocket) => sent.map(({ type, topic }) => `${type} ${topic}`)
const buildTopics = (id: string, type: string, ...rest: string[]) =>
  rest.map((topic) => `${type} /device/tank/${id}/${topic}`)

test('subscribes to all devices of the space, also after a lost connection, and unsubscribes from removed ones', async () => {
  const space = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  const { link } = await openSpace(space)
  const followed = ['a', 'b'].flatMap((id) => buildTopics(id, 'sub', 'message/event/**', 'online', 'offline'))
  expect(getSentTopics(FakeDeviceSocket.newest)).toEqual(followed)
  FakeDeviceSocket.newest.breakConnection()
  await advanceTime(2000)
  FakeDeviceSocket.newest.acceptConnection()
  expect(getSentTopics(FakeDeviceSocket.newest)).toEqual(followed)

  await link.setDevices([space.devices[1]])
  expect(getSentTopics(FakeDeviceSocket.newest).slice(followed.length)).toEqual(
    buildTopics('a', 'unsub', 'message/event/**', 'properties/**', 'online', 'offline'),
  )
  closeSpace(link)
})

test('shows alarms of all devices once, and no harmless events', async () => {
  const space = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  const { link } = await openSpace(space)
  const sendEvent = (id: string, eventId: string, data?: object) =>
    FakeDeviceSocket.newest.receiveMessage(`/device/tank/${id}/message/event/${eventId}`, { eventId, data })
  sendEvent('b', 'water_leak', { temp: 28.5, timestamp: 1 })
  await advanceTime(1000)
  sendEvent('b', 'water_leak')
  sendEvent('a', 'feeding_done')
  FakeDeviceSocket.newest.onmessage?.({ data: 'no JSON' })
  expect(space.showMessagePopup.mock.calls).toMatchObject([
    [{ type: 'emergency', title: '紧急告警', content: '[设备b] 漏水告警 | Temp: 28.5°C' }],
  ])
  await advanceTime(3000)
  sendEvent('b', 'water_leak')
  expect(space.showMessagePopup).toHaveBeenCalledTimes(2)
  closeSpace(link)
})

test('reads all values and opens a new websocket when the page is shown again, even if the network is slow', async () => {
  const space = createTestSpace()
  const { link, card } = await openSpace(space)
  link.pauseUpdates()
  space.values.a = { light_on: true }
  const token = space.replies['GET /app-api/iot/device/getwstoken']
  space.replies['GET /app-api/iot/device/getwstoken'] = new Error('no network')
  link.resumeUpdates()
  await advanceTime(0)
  expect(card.getValue('light_on')).toBe(true)
  await advanceTime(120_000)
  expect(FakeDeviceSocket.openSockets).toHaveLength(0)
  space.replies['GET /app-api/iot/device/getwstoken'] = token
  await advanceTime(30_000)
  expect(FakeDeviceSocket.openSockets).toHaveLength(1)
  closeSpace(link)
})

test('replaces a websocket that no longer reports new values, or that is older than a long pause', async () => {
  const space = createTestSpace()
  const { link } = await openSpace(space)
  const reportTemperatures = async (from: number, to: number) => {
    for (let temp = from; temp <= to; temp++) {
      space.values.a = { temp }
      await advanceTime(3000)
    }
  }
  // This websocket has never reported values, so it isn't replaced.
  await reportTemperatures(1, 9)
  expect(FakeDeviceSocket.all).toHaveLength(1)
  FakeDeviceSocket.newest.receiveMessage(REPORT, { properties: { temp: 10 } })
  await reportTemperatures(11, 16)
  expect(FakeDeviceSocket.all).toHaveLength(2)
  FakeDeviceSocket.newest.acceptConnection()
  vi.setSystemTime(Date.now() + 600_000)
  await advanceTime(3000)
  expect(FakeDeviceSocket.all).toHaveLength(3)
  expect(FakeDeviceSocket.openSockets).toHaveLength(1)
  closeSpace(link)
})

test('reads only the devices of cards at a refresh, and requests all states at once', async () => {
  const space = createTestSpace('abcdefghijkl'.split('').map((id) => createDeviceRecord(id)))
  const { link, card } = await openSpace(space)
  await card.selectDevice('c')
  await advanceTime(0)
  const before = space.requests.length
  await advanceTime(3000)
  expect(space.requests.slice(before).map(({ path }) => path)).toEqual([
    '/app-api/iot/device/instance/c/properties/latest',
    '/app-api/iot/device/instance/state-detail',
  ])
  closeSpace(link)
})

test('blocks the page for at most three seconds when a newly selected device does not reply', async () => {
  const space = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  space.replies['GET /app-api/iot/device/instance/b/properties/latest'] = () => new Promise(() => {})
  const link = space.connectToDevices()
  const card = link.addCard(LIGHT_CARD)
  void link.setDevices(space.devices)
  await advanceTime(0)
  void card.selectDevice('b')
  expect([link.isDeviceSwitching.value, card.id]).toEqual([true, 'a'])
  await advanceTime(3000)
  expect([link.isDeviceSwitching.value, card.id]).toEqual([false, 'b'])
  closeSpace(link)
})

test('prefers a state from the websocket to a reply that was requested earlier', async () => {
  const space = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  const { link } = await openSpace(space)
  const slowReply = createDelayedReplies()
  space.replies['POST /app-api/iot/device/instance/state-detail'] = slowReply.waitForReply
  await advanceTime(3000)
  FakeDeviceSocket.newest.receiveMessage('/device/tank/a/offline', {})
  slowReply.sendReply(0, {
    code: 0,
    data: [
      { id: 'a', state: 'online' },
      { id: 'b', state: 'offline' },
    ],
  })
  await advanceTime(0)
  expect(link.devices.value.map(({ state }) => state)).toEqual(['offline', 'offline'])
  closeSpace(link)
})

test('gives a card the first suitable online device, until the user selects another or it leaves the space', async () => {
  const space = createTestSpace([
    createDeviceRecord('feeder', { productId: 'feeder only' }),
    createDeviceRecord('off', { productId: 'lamp', state: 'offline' }),
    createDeviceRecord('one', { productId: 'lamp' }),
    createDeviceRecord('two', { productId: 'lamp' }),
  ])
  const lamp = { code: 0, data: { metadata: createThingModel('light_on') } }
  space.replies['GET /app-api/iot/device/product/lamp'] = lamp
  const card = { id: 'light', supportsProduct: ({ properties }: { properties: unknown[] }) => properties.length > 0 }
  const openPage = async () => {
    const link = space.connectToDevices()
    const lights = link.addCard(card)
    await link.setDevices(space.devices)
    return { link, lights }
  }
  const { link, lights } = await openPage()
  const change = async (id: string, changes: object) => {
    space.devices = space.devices.map((device) => (device.id === id ? { ...device, ...changes } : device))
    await link.setDevices(space.devices)
  }
  expect([lights.name, lights.availableDevices.map(({ id }) => id)]).toEqual(['设备one', ['off', 'one', 'two']])
  await change('off', { state: 'online' })
  await change('one', { state: 'offline' })
  expect([lights.id, lights.isOnline]).toEqual(['one', false])

  await lights.selectDevice('two')
  expect((await openPage()).lights.id).toBe('two')
  // The choice is remembered even if the device was offline during one visit.
  await change('two', { state: 'offline' })
  expect((await openPage()).lights.id).toBe('off')
  await change('two', { state: 'online' })
  expect((await openPage()).lights.id).toBe('two')

  await link.setDevices(space.devices.filter(({ id }) => id !== 'two'))
  expect(lights.id).toBe('off')
  await link.setDevices([space.devices[0]])
  expect([lights.id, lights.getValue('light_on')]).toEqual(['', false])
  await expect(lights.setProperty('light_on', true)).rejects.toThrow('未选中设备')
})

test('shows cached values until the devices reply, unless the values are old', async () => {
  const space = createTestSpace()
  space.values.a = { light_brightness: 45 }
  closeSpace((await openSpace(space)).link)
  space.replies['GET /app-api/iot/device/instance/a/properties/latest'] = () => new Promise(() => {})
  const getShownBrightness = () => {
    const link = space.connectToDevices()
    const card = link.addCard(LIGHT_CARD)
    void link.setDevices(space.devices)
    return card.getValue('light_brightness')
  }
  expect(getShownBrightness()).toBe(45)
  await advanceTime(31 * 60_000)
  expect(getShownBrightness()).toBe(80)
})

test('uses one websocket and one timer at a time, and leaves none open after fifty visits', async () => {
  const space = createTestSpace()
  for (let visit = 1; visit <= 50; visit++) {
    const { link } = await openSpace(space)
    expect(FakeDeviceSocket.openSockets).toHaveLength(1)
    const before = space.getValueRequests('a').length
    await advanceTime(3000)
    expect(space.getValueRequests('a').length - before).toBe(1)
    closeSpace(link)
    expect(FakeDeviceSocket.openSockets).toHaveLength(0)
  }
  await advanceTime(30_000)
  expect(vi.getTimerCount()).toBe(0)
})
