import { once } from 'node:events'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import type { DeviceLogRecord, DeviceProperty } from '../../app/data/devices/device'
import { AQUARIUM_KEEPER } from './products'
import { startBackend } from '../testing'

const TANK = '1965028713094516737'
/** This device is offline, and the share with the friend excludes it. */
const SICK_BAY = '1968427731650277377'
const TERRARIUM_LAMP = '1972541880437428225'

let backend: Awaited<ReturnType<typeof startBackend>>
let xiaolin: string
let friend: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // Readings don't change while the clock stands still.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  backend = await startBackend()
})
afterAll(async () => {
  await backend.stop()
  vi.useRealTimers()
})
beforeEach(async () => {
  await backend.callTestRoute('reset', {})
  xiaolin = (await backend.signIn('13800000001')).accessToken
  friend = (await backend.signIn('13800000003')).accessToken
})

const request = (token: string, path: string, body?: unknown) =>
  backend.call(`/app-api/iot/device/${path}`, { token, body })
const setProperty = (token: string, id: string, propertyId: string, value: unknown) =>
  request(token, `${id}/property/set`, { propertyId, value })
const getProperty = async (property: string) =>
  (await request(xiaolin, `instance/${TANK}/properties/latest`)).data.find(
    (one: DeviceProperty) => one.property === property,
  )?.value

interface Frame {
  topic: string
  payload: { properties?: Record<string, number> }
}

/** Subscribes to the messages of a device, as the app does. */
async function connect(token: string, id: string) {
  const { data: key } = await request(token, 'getwstoken')
  const socket = new WebSocket(`${backend.url.replace('http', 'ws')}/api/messaging/${key}`)
  const frames: Frame[] = []
  socket.on('message', (text) => frames.push(JSON.parse(String(text))))
  await once(socket, 'open')
  /**
   * Nothing confirms a subscription. But messages keep their order, so when a ping is answered, all earlier messages
   * have arrived.
   */
  const waitForMessages = async () => {
    socket.ping()
    await once(socket, 'pong')
  }
  const sendSubscriptions = async (type: 'sub' | 'unsub') => {
    for (const topic of ['message/event/**', 'online', 'offline']) {
      socket.send(JSON.stringify({ id: 'x', topic: `/device/${AQUARIUM_KEEPER}/${id}/${topic}`, type }))
    }
    await waitForMessages()
  }
  const getFrames = async () => {
    await waitForMessages()
    return frames
  }
  await sendSubscriptions('sub')
  return { heard: getFrames, subscribe: sendSubscriptions, closed: once(socket, 'close'), close: () => socket.close() }
}

test('keeps the websocket open after a token renewal and closes it when the user signs out', async () => {
  const { accessToken, refreshToken } = await backend.signIn('13800000001')
  const { heard, closed } = await connect(accessToken, TANK)
  const path = `/app-api/member/auth/refresh-token?refreshToken=${refreshToken}`
  const renewed = (await backend.call(path, { body: {} })).data
  vi.advanceTimersByTime(1000)
  await heard()
  await backend.call('/app-api/member/auth/logout', { token: renewed.accessToken, body: {} })
  vi.advanceTimersByTime(1000)
  await closed
})

test('feeds only once when a browser repeats a request, and confirms it each time', async () => {
  const portionsBefore = await getProperty('fed_portions')
  const feed = (key: string, token = xiaolin) =>
    backend.call(`/app-api/iot/device/instance/${TANK}/function/execute_feeding`, {
      token,
      headers: { 'idempotency-key': key },
      body: { times: 2 },
    })
  const replies = [...(await Promise.all([feed('a'), feed('a')])), await feed('a')]
  expect(replies.map(({ code }) => code)).toEqual([0, 0, 0])
  expect(await getProperty('fed_portions')).toBe(portionsBefore + 2)
  await feed('b')
  await feed('a', friend)
  expect(await getProperty('fed_portions')).toBe(portionsBefore + 6)
})

test('saves a property in its own type, returns all properties and logs the change', async () => {
  const { data } = await setProperty(xiaolin, TANK, 'light_ctrl_sele_silent', '1')
  expect(data[0]).toMatchObject({
    light_ctrl_sele_silent: 1,
    light_on: true,
    light_brightness: 60,
    favorite_color_index: 3,
  })
  expect(await getProperty('light_ctrl_sele_silent')).toBe(1)
  await request(xiaolin, `instance/${TANK}/function/execute_feeding`, { times: 3 })
  const { data: logs } = await request(xiaolin, 'logs/query', { pageNo: 1, pageSize: 20, deviceId: TANK })
  expect(logs.list.slice(0, 2).map((log: DeviceLogRecord) => [log.type, log.content])).toEqual([
    ['INVOKE_FUNCTION', '喂食，份数：3'],
    ['WRITE_PROPERTY', '灯光选择：1'],
  ])
})

test('lets owner and friends control a device while it is online, but no strangers', async () => {
  const stranger = (await backend.signIn('13800000002')).accessToken
  expect((await setProperty(friend, TANK, 'light_on', false)).code).toBe(0)
  expect((await setProperty(stranger, TANK, 'light_on', true)).code).toBe(404)
  expect((await setProperty(friend, SICK_BAY, 'light_on', true)).code).toBe(404)
  expect((await setProperty(xiaolin, SICK_BAY, 'light_on', true)).msg).toBe('设备离线，无法控制')
  expect(await getProperty('light_on')).toBe(false)
})

test('tells only the owner who has changed an alarm limit or used the device', async () => {
  const notices = async () =>
    (await backend.call('/app-api/system/notify-message/my-page', { token: xiaolin })).data.list.map(
      (one: { templateTitle: string; templateContent: string }) => [one.templateTitle, one.templateContent],
    )
  const logs = async (token: string) =>
    (await request(token, 'logs/query', { pageSize: 2, deviceId: TANK })).data.list.map(
      (log: DeviceLogRecord) => log.content,
    )
  const noticesBefore = await notices()
  await setProperty(xiaolin, TANK, 'low_temp_threshold', 16)
  await setProperty(friend, TANK, 'low_temp_threshold', 16)
  expect(await notices()).toEqual(noticesBefore)
  await setProperty(friend, TANK, 'low_temp_threshold', 0)
  await request(friend, `instance/${TANK}/function/execute_feeding`, { times: 3 })
  expect(await notices()).toEqual([['告警阈值已调整', '温度过低阈值：0℃（主缸管家），由周周调整'], ...noticesBefore])
  expect(await logs(xiaolin)).toEqual(['周周：喂食，份数：3', '周周：温度过低阈值：0℃'])
  expect(await logs(friend)).toEqual(['喂食，份数：3', '温度过低阈值：0℃'])
})

test('sends changes and events of a device to all its subscribers', async () => {
  const [owner, guest] = [await connect(xiaolin, TANK), await connect(friend, TANK)]
  const withoutAccess = await connect(friend, SICK_BAY)
  const topic = (path: string) => `/device/${AQUARIUM_KEEPER}/${TANK}/${path}`

  await setProperty(friend, TANK, 'light_color', 0xff0000)
  await backend.callTestRoute('device', {
    id: TANK,
    properties: { temp: 33 },
    event: { eventId: 'water_leak', data: { water_level: 35 } },
  })
  await backend.callTestRoute('device', { id: TANK, online: false })
  await backend.callTestRoute('device', { id: SICK_BAY, online: true })

  expect(await owner.heard()).toEqual([
    {
      topic: topic('properties/report'),
      payload: { properties: { light_color: 0xff0000, favorite_color_index: 255 } },
    },
    { topic: topic('properties/report'), payload: { properties: { temp: 33 } } },
    {
      topic: topic('message/event/over_temperature'),
      payload: expect.objectContaining({ eventId: 'over_temperature' }),
    },
    {
      topic: topic('message/event/water_leak'),
      payload: { eventId: 'water_leak', data: { water_level: 35 }, headers: { deviceName: '主缸管家' } },
    },
    { topic: topic('offline'), payload: {} },
  ])
  expect(await guest.heard()).toEqual(await owner.heard())
  expect(await withoutAccess.heard()).toEqual([])
  const { data: notices } = await backend.call('/app-api/system/notify-message/my-page', { token: xiaolin })
  expect(notices.list.slice(0, 2).map((one: { templateTitle: string }) => one.templateTitle)).toEqual([
    '主缸管家：漏水告警',
    '主缸管家：温度过高',
  ])

  await owner.subscribe('unsub')
  await backend.callTestRoute('device', { id: TANK, online: true })
  expect(await guest.heard()).toHaveLength(6)
  expect(await owner.heard()).toHaveLength(5)
  for (const one of [owner, guest, withoutAccess]) one.close()
})

test('adds one notice for each user of a device when it stays offline or is too hot', async () => {
  const getDeviceNotices = async (token: string) => {
    const { data } = await backend.call('/app-api/system/notify-message/my-page?pageSize=100', { token })
    return data.list
      .map((one: { templateTitle: string }) => one.templateTitle)
      .filter((one: string) => one.includes('：'))
  }
  await backend.callTestRoute('device', { id: TERRARIUM_LAMP, properties: { temp: 45 } })
  await backend.callTestRoute('device', { id: SICK_BAY, online: true })
  await backend.call('/app-api/iot/scene/enablescene?sceneId=102&enable=true', { token: xiaolin, body: {} })
  for (const id of [SICK_BAY, TANK]) await backend.callTestRoute('device', { id, online: false })
  vi.advanceTimersByTime(9 * 60_000)
  expect([await getDeviceNotices(xiaolin), await getDeviceNotices(friend)]).toEqual([['雨林缸顶灯：温度过高'], []])
  vi.advanceTimersByTime(60 * 60_000)
  const tokens = [await backend.signIn('13800000001'), await backend.signIn('13800000003')]
  expect(await Promise.all(tokens.map(({ accessToken }) => getDeviceNotices(accessToken)))).toEqual([
    ['检疫缸管家：已离线', '主缸管家：已离线', '雨林缸顶灯：温度过高'],
    ['主缸管家：已离线'],
  ])
  const { data } = await backend.call('/app-api/system/notify-message/my-page', { token: tokens[0]!.accessToken })
  expect(data.list[1].templateContent).toContain('智能场景“夏日清凉”暂停')
})

test('adds only one notice for a repeated alarm and keeps notices of other alarms', async () => {
  for (const event of ['water_leak', 'over_tds', 'over_tds', 'over_tds']) {
    await backend.callTestRoute('device', { id: TANK, event })
  }
  const { data } = await backend.call('/app-api/system/notify-message/my-page', { token: xiaolin })
  const titles = data.list.map((one: { templateTitle: string }) => one.templateTitle)
  expect(titles.slice(0, 2)).toEqual(['主缸管家：水质变差', '主缸管家：漏水告警'])
  expect(titles.filter((title: string) => title.includes('水质变差'))).toHaveLength(1)
})

test('reports the water level while a program is running', async () => {
  const { heard, close } = await connect(xiaolin, TANK)
  await request(xiaolin, `instance/${TANK}/function/start_drain`, {})
  vi.advanceTimersByTime(3000)
  const levels = (await heard()).map((one) => one.payload.properties?.liquid_level)
  expect(levels.filter((level) => level !== undefined)).toEqual([55, 50, 45])
  close()
})
