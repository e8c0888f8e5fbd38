import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { delayed, device, FakeSocket, modelWith, openHome } from './testing'
import type { DeviceLink } from './types'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const readingOf = (values: Record<string, unknown>) => ({
  code: 0,
  data: Object.entries(values).map(([property, value]) => ({ property, value })),
})
const REPORT = '/device/tank/a/properties/report'
const LATEST_A = 'GET /app-api/iot/device/instance/a/properties/latest'

/** Opens the page's link as the page does: shown, devices taken, refresh and socket started. */
async function enter(home: ReturnType<typeof openHome>): Promise<DeviceLink> {
  const link = home.openLink()
  link.resume()
  await link.takeDevices(home.devices)
  await link.connectWebSocket()
  link.startAutoRefresh()
  FakeSocket.newest.open()
  await pass(100)
  return link
}

test('the selected device is followed with exact frames, also after the connection broke', async () => {
  const home = openHome()
  const link = await enter(home)
  const topics = (socket: FakeSocket) => socket.sent.map(({ type, topic }) => `${type} ${topic}`)
  const all = ['sub /device/tank/a/message/event/**', 'sub /device/tank/a/online', 'sub /device/tank/a/offline']
  expect(FakeSocket.newest.url).toMatch(/\/messaging\/token$/)
  expect(topics(FakeSocket.newest)).toEqual(all)
  expect(FakeSocket.newest.sent[0].id).toMatch(/^event-sub-a-\d+$/)

  FakeSocket.newest.drop()
  await pass(1999)
  expect(FakeSocket.standing).toHaveLength(0)
  await pass(1)
  FakeSocket.newest.open()
  await pass(100)
  expect(topics(FakeSocket.newest)).toEqual(all)

  FakeSocket.newest.say(REPORT, { properties: { fan_gear: 3 } })
  await pass(50)
  expect(link.cards.currentFanGear).toBe(3)
})

test('when the selected device leaves the space, the socket turns to the next', async () => {
  const home = openHome([device('a'), device('b')])
  const link = await enter(home)
  await link.takeDevices([home.devices[1]])
  expect(FakeSocket.newest.sent.slice(3).map(({ type, topic }) => `${type} ${topic}`)).toEqual([
    'unsub /device/tank/a/message/event/**',
    'unsub /device/tank/a/properties/**',
    'unsub /device/tank/a/online',
    'unsub /device/tank/a/offline',
    'sub /device/tank/b/message/event/**',
    'sub /device/tank/b/online',
    'sub /device/tank/b/offline',
  ])
})

test('a hundred reports a second are drawn once a frame and stored once a second', async () => {
  const home = openHome()
  const link = await enter(home)
  let drawn = 0
  watch(link.devicePropertiesMap, () => drawn++, { flush: 'sync' })
  const setItem = vi.spyOn(Storage.prototype, 'setItem')

  for (let second = 1; second <= 60; second++) {
    for (let frame = 1; frame <= 100; frame++) {
      const properties = { light_on: true, light_brightness: frame, temp: second }
      home.values.a = properties
      FakeSocket.newest.say(REPORT, { properties })
      vi.advanceTimersByTime(10)
    }
    await pass(0)
  }
  expect(link.cards).toMatchObject({ lightBrightness: 100, lightStatus: true })
  expect(link.devicePropertiesMap.a).toMatchObject({ temp: 60 })
  expect(drawn).toBeLessThan(65 * 60)
  expect(setItem.mock.calls.length).toBeLessThanOrEqual(61)
})

test('a switch never jumps back, whatever the device still says of the time before', async () => {
  const home = openHome()
  home.values.a = { light_on: false, heater_on: false }
  const link = await enter(home)
  const seen: unknown[] = []
  watch(
    () => [link.cards.lightStatus, link.devicePropertiesMap.a.heater_on].join(),
    (now) => seen.push(now),
    { flush: 'sync' },
  )
  const slow = delayed()
  home.answers[LATEST_A] = slow.answer

  void link.loadDevicePropertiesForComponent('a')
  const turnOn = (property: string) => link.writeDeviceProperty(property, true, 'a')
  await link.operate({
    module: 'light',
    marks: true,
    lock: { flag: 'isTogglingLight', release: 2000 },
    shows: { lightStatus: true },
    send: () => turnOn('light_on'),
  })
  await turnOn('heater_on')
  const before = { light_on: false, heater_on: false }
  slow.reply(0, readingOf(before))
  FakeSocket.newest.say(REPORT, { properties: before })
  await pass(1000)
  void link.loadDevicePropertiesForComponent('a')
  slow.reply(1, readingOf(before))
  await pass(500)
  expect(seen).toEqual(['true,false', 'true,true'])

  // The device was asked again, and it turns out that somebody switched the heater off.
  await pass(1000)
  slow.reply(2, readingOf({ light_on: true, heater_on: false }))
  await pass(0)
  expect(seen.at(-1)).toBe('true,false')
})

test('answers count in the order of their questions', async () => {
  const home = openHome()
  const link = await enter(home)
  const slow = delayed()
  home.answers[LATEST_A] = slow.answer
  const both = [link.loadDevicePropertiesForComponent('a'), link.loadDevicePropertiesForComponent('a')]
  FakeSocket.newest.say(REPORT, { properties: { filter_gear: 5 } })
  slow.reply(1, readingOf({ fan_gear: 2, filter_gear: 1 }))
  await both[1]
  slow.reply(0, readingOf({ fan_gear: 1, filter_gear: 1 }))
  await both[0]
  expect(link.cards).toMatchObject({ currentFanGear: 2, currentFilterGear: 5 })
})

test('opened and left fifty times: one socket, one timer, nothing left behind', async () => {
  const home = openHome()
  for (let visit = 1; visit <= 50; visit++) {
    const link = await enter(home)
    expect(FakeSocket.standing).toHaveLength(1)
    const before = home.readings('a').length
    await pass(3000)
    expect(home.readings('a').length - before).toBe(1)
    link.suspend()
    link.close()
    expect(FakeSocket.standing).toHaveLength(0)
  }
  await pass(30_000)
  expect(vi.getTimerCount()).toBe(0)
})

test('a load that ends after the page was left starts nothing', async () => {
  const home = openHome()
  const link = home.openLink()
  link.resume()
  const loading = link.takeDevices(home.devices)
  link.suspend()
  link.close()
  await loading
  await link.connectWebSocket()
  link.startAutoRefresh()
  await pass(10_000)
  expect(FakeSocket.all).toHaveLength(0)
  expect(home.readings('a')).toHaveLength(1)
})

test('of two connects at once only the newer opens a socket', async () => {
  const link = await enter(openHome())
  const old = FakeSocket.newest
  await Promise.all([link.connectWebSocket(), link.connectWebSocket()])
  expect(FakeSocket.all).toHaveLength(2)
  expect(FakeSocket.standing).toHaveLength(1)
  old.say(REPORT, { properties: { fan_gear: 3 } })
  await pass(50)
  expect(link.cards.currentFanGear).toBe(0)
})

test('returning shows the truth at once, though the socket missed it', async () => {
  const home = openHome()
  home.values.a = { light_on: true, light_brightness: 30 }
  const link = await enter(home)
  link.lockBrightnessSync(30)
  link.touchComponentOperation()
  link.suspend()
  // A sleeping phone runs no timers.
  vi.setSystemTime(Date.now() + 3_000)
  home.values.a = { light_on: false, light_brightness: 60 }
  link.resume()
  await pass(0)
  expect(link.cards).toMatchObject({ lightStatus: false, lightBrightness: 60 })
})

test('devices that the socket does not follow are found offline by the next refresh', async () => {
  const home = openHome([device('a'), device('b')])
  const link = await enter(home)
  const slow = delayed()
  home.answers['GET /app-api/iot/device/instance/a/state'] = slow.answer
  home.answers['GET /app-api/iot/device/instance/b/state'] = { code: 0, data: { value: 'offline' } }
  await pass(3000)
  expect([link.isOnline('a'), link.isOnline('b')]).toEqual([true, false])

  // What the socket says is newer than an answer that was asked for before.
  FakeSocket.newest.say('/device/tank/a/offline', {})
  slow.reply(0, { code: 0, data: 'online' })
  await pass(0)
  expect(link.isOnline('a')).toBe(false)
})

test('a socket that no longer reports what readings find is replaced; so is one that slept', async () => {
  const home = openHome()
  await enter(home)
  FakeSocket.newest.say(REPORT, { properties: { temp: 1 } })
  for (let temp = 2; temp <= 4; temp++) {
    home.values.a = { temp }
    await pass(3000)
  }
  expect(FakeSocket.all).toHaveLength(2)
  FakeSocket.newest.open()

  // This one has reported nothing yet: its silence proves nothing.
  for (let temp = 5; temp <= 9; temp++) {
    home.values.a = { temp }
    await pass(3000)
  }
  expect(FakeSocket.all).toHaveLength(2)

  vi.setSystemTime(Date.now() + 600_000)
  await pass(3000)
  expect(FakeSocket.all).toHaveLength(3)
  expect(FakeSocket.standing).toHaveLength(1)
})

test('the model in force is that of the selected device, whichever arrives last', async () => {
  const home = openHome([device('a', { productId: 'order-1' }), device('b', { productId: 'order-2' })])
  const slow = delayed()
  home.answers['GET /app-api/iot/device/product/order-1'] = slow.answer
  home.answers['GET /app-api/iot/device/product/order-2'] = { code: 0, data: { metadata: modelWith('back_light_on') } }
  const link = home.openLink()
  const loading = link.takeDevices(home.devices)
  const reloading = link.reloadAllComponentDevices()
  await pass(0)
  slow.reply(0, { code: 0, data: { metadata: JSON.stringify(modelWith('light_on')) } })
  await Promise.all([loading, reloading])
  await link.handleComponentDeviceSelect(home.devices[1], 'light')
  await link.reloadAllComponentDevices()
  expect([link.hasProperty('light_on'), link.hasProperty('back_light_on')]).toEqual([true, false])
})

test('the main device changes, or is read anew, at the wish of the user', async () => {
  const home = openHome([device('a'), device('b'), device('c', { state: 'offline' })])
  const link = await enter(home)
  const [a, b, c] = home.devices
  const told = () => home.toasts.splice(0).map((toast) => (toast === 'hide' ? toast : (toast.message ?? toast.type)))

  await link.selectDevice(c)
  await link.selectDevice(b)
  expect(told()).toEqual(['设备离线，无法获取数据', 'loading', 'hide'])
  expect(link.devices).toMatchObject({ selectedDeviceId: 'b', lightDeviceId: 'a' })
  expect(FakeSocket.newest.sent.at(-1)?.topic).toBe('/device/tank/b/offline')
  await link.selectDeviceFromPopup(a)
  await link.refreshDeviceData()
  expect(told()).toEqual(['loading', '已切换到设备"设备a"', '数据刷新中...', '刷新成功'])

  for (const part of ['detail', 'properties/latest']) {
    home.answers[`GET /app-api/iot/device/instance/a/${part}`] = new Error('offline')
  }
  await link.refreshDeviceData()
  expect(told().at(-1)).toBe('刷新失败')
  link.busy.isTogglingLight = true
  await link.refreshDeviceData()
  expect(told()).toEqual(['操作进行中...'])
})

test('a model that cannot be read leaves the last one in force', async () => {
  const home = openHome([device('a', { productId: 'kept' })])
  home.answers['GET /app-api/iot/device/product/kept'] = { code: 0, data: { metadata: modelWith('light_on') } }
  const link = home.openLink()
  await link.takeDevices(home.devices)
  home.answers['GET /app-api/iot/device/product/broken'] = new Error('offline')
  await link.takeDevices([device('b', { productId: 'broken' })])
  expect(link.hasProperty('light_on')).toBe(true)
})

test('cards leave a device that left the space, unless it was the last', async () => {
  const home = openHome([device('a'), device('b')])
  home.values.b = { light_on: true, gateway_active: true }
  const link = await enter(home)
  await link.handleComponentDeviceSelect(home.devices[1], 'light')
  await link.handleComponentDeviceSelect(home.devices[1], 'backLight')
  expect(link.cards.lightStatus).toBe(true)

  const slow = delayed()
  home.answers['GET /app-api/iot/device/instance/b/properties/latest'] = slow.answer
  const late = link.loadDevicePropertiesForComponent('b')
  await link.takeDevices([home.devices[0]])
  slow.reply(0, readingOf({ light_on: true }))
  await late
  expect(link.devices).toMatchObject({ lightDeviceId: 'a', backLightDeviceId: '', selectedDeviceId: 'a' })
  expect(link.cards.lightStatus).toBe(false)
  expect(link.devicePropertiesMap.b).toBeUndefined()
  await expect(link.writeDeviceProperty('light_on', true, 'b')).rejects.toThrow('设备不存在')

  await link.takeDevices([])
  expect(link.devices.selectedDeviceId).toBe('a')
  expect(link.isModuleOnline('light')).toBe(false)
})

test('a space that was seen before shows its values and choices before any answer', async () => {
  const home = openHome([device('a'), device('b'), device('c', { state: { value: 'offline' } })])
  home.values.b = { light_on: true, light_brightness: 45 }
  const first = await enter(home)
  await first.handleComponentDeviceSelect(home.devices[1], 'light')
  first.suspend()
  first.close()

  for (const id of ['a', 'b']) {
    home.answers[`GET /app-api/iot/device/instance/${id}/properties/latest`] = () => new Promise(() => {})
  }
  const second = home.openLink()
  void second.takeDevices(home.devices)
  expect(second.devices).toMatchObject({ selectedDeviceId: 'a', lightDeviceId: 'b', fanDeviceId: 'a' })
  expect(second.cards).toMatchObject({ lightStatus: true, lightBrightness: 45 })

  // Offline since: the card stays with the page's device. Older than half an hour: nothing is shown.
  await pass(31 * 60_000)
  const third = home.openLink()
  void third.takeDevices([home.devices[0], device('b', { state: 'offline' })])
  expect(third.devices.lightDeviceId).toBe('a')
  expect(third.cards.lightStatus).toBe(false)
})

test('a refresh reads each device of a control once, and not while the user operates', async () => {
  const home = openHome([device('a'), device('b')])
  const link = await enter(home)
  await link.handleComponentDeviceSelect(home.devices[1], 'fan')
  const count = () => home.readings('a').length + home.readings('b').length
  let before = count()
  await pass(3000)
  expect(count() - before).toBe(2)

  before = count()
  await pass(2000)
  await link.writeDeviceProperty('fan_gear', 1, 'b')
  await pass(1000)
  expect(count() - before).toBe(0)
  link.busy.isTogglingPump = true
  await pass(3000)
  expect(count() - before).toBe(0)
  link.busy.isTogglingPump = false
  await pass(3000)
  expect(count() - before).toBe(2)
})

test('the back light is kept up to date without the socket, like every control', async () => {
  const home = openHome([device('a'), device('b')])
  const link = await enter(home)
  await link.handleComponentDeviceSelect(home.devices[1], 'backLight')
  home.values.b = { back_light_on: true }
  await pass(3000)
  expect(link.cards.backLightStatus).toBe(true)
})

test('a second page takes the refresh over from the first', async () => {
  const home = openHome()
  const first = await enter(home)
  const second = await enter(home)
  const before = home.readings('a').length
  await pass(3000)
  expect(home.readings('a').length - before).toBe(1)
  first.stopAutoRefresh()
  await pass(6000)
  expect(home.readings('a').length - before).toBe(1)
  second.close()
})

test('devices come and go, and only events that matter pop up', async () => {
  const home = openHome()
  const link = await enter(home)
  const { newest } = FakeSocket
  newest.say('/device/tank/a/offline', {})
  expect(link.isOnline('a')).toBe(false)
  newest.say('/device/tank/a/online', {})
  expect(link.isOnline('a')).toBe(true)

  const leak = () =>
    newest.say('/device/tank/a/message/event/water_leak', { eventId: 'water_leak', data: { temp: 28.5, timestamp: 1 } })
  leak()
  await pass(1000)
  leak()
  newest.say('/device/tank/a/message/event/feeding_done', { eventId: 'feeding_done' })
  newest.onmessage?.({ data: 'no JSON' })
  expect(home.showMessagePopup.mock.calls).toMatchObject([
    [{ type: 'emergency', title: '紧急告警', content: '[设备a] water_leak | Temp: 28.5°C' }],
  ])
  await pass(3000)
  leak()
  expect(home.showMessagePopup).toHaveBeenCalledTimes(2)
})

test('a state that the socket told is not undone by an older detail', async () => {
  const home = openHome()
  const link = await enter(home)
  const slow = delayed()
  home.answers['GET /app-api/iot/device/instance/a/detail'] = slow.answer
  const reloading = link.reloadAllComponentDevices()
  FakeSocket.newest.say('/device/tank/a/offline', {})
  slow.reply(0, { code: 0, data: device('a', { name: '新名字' }) })
  await reloading
  expect(link.findDevice('a')).toMatchObject({ name: '新名字', state: 'offline' })
})
