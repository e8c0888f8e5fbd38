import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DeviceLink } from './device-link'
import { delayed, device, FakeSocket, modelWith, openHome } from './testing'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const REPORT = '/device/tank/a/properties/report'
const light = { id: 'light', fits: () => true }

/** Opens the page's link as the page does, with a card that any device fits. */
async function enter(home: ReturnType<typeof openHome>) {
  const link = home.openLink()
  const card = link.deviceFor(light)
  link.resume()
  await link.takeDevices(home.devices)
  FakeSocket.newest.open()
  return { link, card }
}
const leave = (link: DeviceLink) => (link.suspend(), link.close())
const topics = ({ sent }: FakeSocket) => sent.map(({ type, topic }) => `${type} ${topic}`)
const topicsOf = (id: string, type: string, ...rest: string[]) =>
  rest.map((topic) => `${type} /device/tank/${id}/${topic}`)

test('all devices of the space are heard, also after the connection broke; one that left is not', async () => {
  const home = openHome([device('a'), device('b')])
  const { link } = await enter(home)
  const followed = ['a', 'b'].flatMap((id) => topicsOf(id, 'sub', 'message/event/**', 'online', 'offline'))
  expect(topics(FakeSocket.newest)).toEqual(followed)
  FakeSocket.newest.drop()
  await pass(2000)
  FakeSocket.newest.open()
  expect(topics(FakeSocket.newest)).toEqual(followed)

  await link.takeDevices([home.devices[1]])
  expect(topics(FakeSocket.newest).slice(followed.length)).toEqual(
    topicsOf('a', 'unsub', 'message/event/**', 'properties/**', 'online', 'offline'),
  )
  leave(link)
})

test('any device can raise an alarm; of the rest only what matters pops up, and once', async () => {
  const home = openHome([device('a'), device('b')])
  const { link } = await enter(home)
  const say = (id: string, eventId: string, data?: object) =>
    FakeSocket.newest.say(`/device/tank/${id}/message/event/${eventId}`, { eventId, data })
  say('b', 'water_leak', { temp: 28.5, timestamp: 1 })
  await pass(1000)
  say('b', 'water_leak')
  say('a', 'feeding_done')
  FakeSocket.newest.onmessage?.({ data: 'no JSON' })
  expect(home.showMessagePopup.mock.calls).toMatchObject([
    [{ type: 'emergency', title: '紧急告警', content: '[设备b] 漏水告警 | Temp: 28.5°C' }],
  ])
  await pass(3000)
  say('b', 'water_leak')
  expect(home.showMessagePopup).toHaveBeenCalledTimes(2)
  leave(link)
})

test('a return ends with a working socket and the truth, though the old one claims to be open and the network is late', async () => {
  const home = openHome()
  const { link, card } = await enter(home)
  link.suspend()
  home.values.a = { light_on: true }
  const token = home.answers['GET /app-api/iot/device/getwstoken']
  home.answers['GET /app-api/iot/device/getwstoken'] = new Error('no network')
  link.resume()
  await pass(0)
  expect(card.value('light_on')).toBe(true)
  await pass(120_000)
  expect(FakeSocket.standing).toHaveLength(0)
  home.answers['GET /app-api/iot/device/getwstoken'] = token
  await pass(30_000)
  expect(FakeSocket.standing).toHaveLength(1)
  leave(link)
})

test('a socket that no longer reports what readings find is replaced; so is one that slept', async () => {
  const home = openHome()
  const { link } = await enter(home)
  const live = async (from: number, to: number) => {
    for (let temp = from; temp <= to; temp++) {
      home.values.a = { temp }
      await pass(3000)
    }
  }
  // This one has reported nothing yet: its silence proves nothing.
  await live(1, 9)
  expect(FakeSocket.all).toHaveLength(1)
  FakeSocket.newest.say(REPORT, { properties: { temp: 10 } })
  await live(11, 16)
  expect(FakeSocket.all).toHaveLength(2)
  FakeSocket.newest.open()
  vi.setSystemTime(Date.now() + 600_000)
  await pass(3000)
  expect(FakeSocket.all).toHaveLength(3)
  expect(FakeSocket.standing).toHaveLength(1)
  leave(link)
})

test('a refresh of twelve devices reads those of the cards, and asks for all states at once', async () => {
  const home = openHome('abcdefghijkl'.split('').map((id) => device(id)))
  const { link, card } = await enter(home)
  await card.choose('c')
  await pass(0)
  const before = home.calls.length
  await pass(3000)
  expect(home.calls.slice(before).map(({ path }) => path)).toEqual([
    '/app-api/iot/device/instance/c/properties/latest',
    '/app-api/iot/device/instance/state-detail',
  ])
  leave(link)
})

test('a device that does not answer covers the page for a moment only', async () => {
  const home = openHome([device('a'), device('b')])
  home.answers['GET /app-api/iot/device/instance/b/properties/latest'] = () => new Promise(() => {})
  const link = home.openLink()
  const card = link.deviceFor(light)
  void link.takeDevices(home.devices)
  await pass(0)
  void card.choose('b')
  expect([link.isDeviceSwitching.value, card.id]).toEqual([true, 'a'])
  await pass(3000)
  expect([link.isDeviceSwitching.value, card.id]).toEqual([false, 'b'])
  leave(link)
})

test('what the socket says of a device is newer than an answer that was asked for before', async () => {
  const home = openHome([device('a'), device('b')])
  const { link } = await enter(home)
  const slow = delayed()
  home.answers['POST /app-api/iot/device/instance/state-detail'] = slow.answer
  await pass(3000)
  FakeSocket.newest.say('/device/tank/a/offline', {})
  slow.reply(0, {
    code: 0,
    data: [
      { id: 'a', state: 'online' },
      { id: 'b', state: 'offline' },
    ],
  })
  await pass(0)
  expect(link.devices.value.map(({ state }) => state)).toEqual(['offline', 'offline'])
  leave(link)
})

test('a card works on a device that can do it: the first online one, until the user or the device leaves it', async () => {
  const home = openHome([
    device('feeder', { productId: 'feeder only' }),
    device('off', { productId: 'lamp', state: 'offline' }),
    device('one', { productId: 'lamp' }),
    device('two', { productId: 'lamp' }),
  ])
  const lamp = { code: 0, data: { metadata: modelWith('light_on') } }
  home.answers['GET /app-api/iot/device/product/lamp'] = lamp
  const card = { id: 'light', fits: ({ properties }: { properties: unknown[] }) => properties.length > 0 }
  const visit = async () => {
    const link = home.openLink()
    const lights = link.deviceFor(card)
    await link.takeDevices(home.devices)
    return { link, lights }
  }
  const { link, lights } = await visit()
  const change = async (id: string, changes: object) => {
    home.devices = home.devices.map((one) => (one.id === id ? { ...one, ...changes } : one))
    await link.takeDevices(home.devices)
  }
  expect([lights.name, lights.choices.map(({ id }) => id)]).toEqual(['设备one', ['off', 'one', 'two']])
  await change('off', { state: 'online' })
  await change('one', { state: 'offline' })
  expect([lights.id, lights.isOnline]).toEqual(['one', false])

  await lights.choose('two')
  expect((await visit()).lights.id).toBe('two')
  // One visit while it is offline does not forget the choice.
  await change('two', { state: 'offline' })
  expect((await visit()).lights.id).toBe('off')
  await change('two', { state: 'online' })
  expect((await visit()).lights.id).toBe('two')

  await link.takeDevices(home.devices.filter(({ id }) => id !== 'two'))
  expect(lights.id).toBe('off')
  await link.takeDevices([home.devices[0]])
  expect([lights.id, lights.value('light_on')]).toEqual(['', false])
  await expect(lights.set('light_on', true)).rejects.toThrow('未选中设备')
})

test('a space that was seen before shows its values before any answer, unless they are old', async () => {
  const home = openHome()
  home.values.a = { light_brightness: 45 }
  leave((await enter(home)).link)
  home.answers['GET /app-api/iot/device/instance/a/properties/latest'] = () => new Promise(() => {})
  const shown = () => {
    const link = home.openLink()
    const card = link.deviceFor(light)
    void link.takeDevices(home.devices)
    return card.value('light_brightness')
  }
  expect(shown()).toBe(45)
  await pass(31 * 60_000)
  expect(shown()).toBe(80)
})

test('opened and left fifty times: one socket, one timer, nothing left behind', async () => {
  const home = openHome()
  for (let visit = 1; visit <= 50; visit++) {
    const { link } = await enter(home)
    expect(FakeSocket.standing).toHaveLength(1)
    const before = home.readings('a').length
    await pass(3000)
    expect(home.readings('a').length - before).toBe(1)
    leave(link)
    expect(FakeSocket.standing).toHaveLength(0)
  }
  await pass(30_000)
  expect(vi.getTimerCount()).toBe(0)
})
