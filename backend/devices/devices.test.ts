import { once } from 'node:events'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import type { DeviceLogRecord, DeviceProperty } from '../../app/data/devices/device'
import { AQUARIUM_KEEPER } from './products'
import { startBackend } from '../testing'

const TANK = '1965028713094516737'
/** Offline, and withheld from the friend to whom the space is shared. */
const SICK_BAY = '1968427731650277377'
const TERRARIUM_LAMP = '1972541880437428225'

let backend: Awaited<ReturnType<typeof startBackend>>
let xiaolin: string
let friend: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // While the clock stands still no reading drifts.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  backend = await startBackend()
})
afterAll(async () => {
  await backend.stop()
  vi.useRealTimers()
})
beforeEach(async () => {
  await backend.control('reset', {})
  xiaolin = (await backend.signIn('13800000001')).accessToken
  friend = (await backend.signIn('13800000003')).accessToken
})

const device = (token: string, path: string, body?: unknown) =>
  backend.call(`/app-api/iot/device/${path}`, { token, body })
const set = (token: string, id: string, propertyId: string, value: unknown) =>
  device(token, `${id}/property/set`, { propertyId, value })
const latest = async (property: string) =>
  (await device(xiaolin, `instance/${TANK}/properties/latest`)).data.find(
    (one: DeviceProperty) => one.property === property,
  )?.value

interface Frame {
  topic: string
  payload: { properties?: Record<string, number> }
}

/** Listens to a device as the app does. */
async function listen(token: string, id: string) {
  const { data: key } = await device(token, 'getwstoken')
  const socket = new WebSocket(`${backend.url.replace('http', 'ws')}/api/messaging/${key}`)
  const frames: Frame[] = []
  socket.on('message', (text) => frames.push(JSON.parse(String(text))))
  await once(socket, 'open')
  /** Neither subscriptions nor frames are answered: a ping behind them tells that they have arrived. */
  const settle = async () => {
    socket.ping()
    await once(socket, 'pong')
  }
  const subscribe = async (type: 'sub' | 'unsub') => {
    for (const topic of ['message/event/**', 'online', 'offline']) {
      socket.send(JSON.stringify({ id: 'x', topic: `/device/${AQUARIUM_KEEPER}/${id}/${topic}`, type }))
    }
    await settle()
  }
  const heard = async () => {
    await settle()
    return frames
  }
  await subscribe('sub')
  return { heard, subscribe, closed: once(socket, 'close'), close: () => socket.close() }
}

test('a device is heard until its user signs out, also after the tokens were renewed', async () => {
  const { accessToken, refreshToken } = await backend.signIn('13800000001')
  const { heard, closed } = await listen(accessToken, TANK)
  const path = `/app-api/member/auth/refresh-token?refreshToken=${refreshToken}`
  const renewed = (await backend.call(path, { body: {} })).data
  vi.advanceTimersByTime(1000)
  await heard()
  await backend.call('/app-api/member/auth/logout', { token: renewed.accessToken, body: {} })
  vi.advanceTimersByTime(1000)
  await closed
})

test('a browser that sends a feed again when the answer is lost feeds once, and learns that it did', async () => {
  const before = await latest('fed_portions')
  const feed = (key: string, token = xiaolin) =>
    backend.call(`/app-api/iot/device/instance/${TANK}/function/execute_feeding`, {
      token,
      headers: { 'idempotency-key': key },
      body: { times: 2 },
    })
  const replies = [...(await Promise.all([feed('a'), feed('a')])), await feed('a')]
  expect(replies.map(({ code }) => code)).toEqual([0, 0, 0])
  expect(await latest('fed_portions')).toBe(before + 2)
  await feed('b')
  await feed('a', friend)
  expect(await latest('fed_portions')).toBe(before + 6)
})

test('a write is kept in its own type, answered with the whole record and logged', async () => {
  const { data } = await set(xiaolin, TANK, 'light_ctrl_sele_silent', '1')
  expect(data[0]).toMatchObject({
    light_ctrl_sele_silent: 1,
    light_on: true,
    light_brightness: 60,
    favorite_color_index: 3,
  })
  expect(await latest('light_ctrl_sele_silent')).toBe(1)
  await device(xiaolin, `instance/${TANK}/function/execute_feeding`, { times: 3 })
  const { data: logs } = await device(xiaolin, 'logs/query', { pageNo: 1, pageSize: 20, deviceId: TANK })
  expect(logs.list.slice(0, 2).map((log: DeviceLogRecord) => [log.type, log.content])).toEqual([
    ['INVOKE_FUNCTION', '喂食，份数：3'],
    ['WRITE_PROPERTY', '灯光选择：1'],
  ])
})

test('who may operate a device, and when', async () => {
  const stranger = (await backend.signIn('13800000002')).accessToken
  expect((await set(friend, TANK, 'light_on', false)).code).toBe(0)
  expect((await set(stranger, TANK, 'light_on', true)).code).toBe(404)
  expect((await set(friend, SICK_BAY, 'light_on', true)).code).toBe(404)
  expect((await set(xiaolin, SICK_BAY, 'light_on', true)).msg).toBe('设备离线，无法控制')
  expect(await latest('light_on')).toBe(false)
})

test('the owner learns who moved the limits of an alarm, and which guest did what', async () => {
  const notices = async () =>
    (await backend.call('/app-api/system/notify-message/my-page', { token: xiaolin })).data.list.map(
      (one: { templateTitle: string; templateContent: string }) => [one.templateTitle, one.templateContent],
    )
  const logs = async (token: string) =>
    (await device(token, 'logs/query', { pageSize: 2, deviceId: TANK })).data.list.map(
      (log: DeviceLogRecord) => log.content,
    )
  const before = await notices()
  await set(xiaolin, TANK, 'low_temp_threshold', 16)
  await set(friend, TANK, 'low_temp_threshold', 16)
  expect(await notices()).toEqual(before)
  await set(friend, TANK, 'low_temp_threshold', 0)
  await device(friend, `instance/${TANK}/function/execute_feeding`, { times: 3 })
  expect(await notices()).toEqual([['告警阈值已调整', '温度过低阈值：0℃（主缸管家），由周周调整'], ...before])
  expect(await logs(xiaolin)).toEqual(['周周：喂食，份数：3', '周周：温度过低阈值：0℃'])
  expect(await logs(friend)).toEqual(['喂食，份数：3', '温度过低阈值：0℃'])
})

test('everybody who follows a device hears what happens to it', async () => {
  const [owner, guest] = [await listen(xiaolin, TANK), await listen(friend, TANK)]
  const outsider = await listen(friend, SICK_BAY)
  const topic = (rest: string) => `/device/${AQUARIUM_KEEPER}/${TANK}/${rest}`

  await set(friend, TANK, 'light_color', 0xff0000)
  await backend.control('device', {
    id: TANK,
    properties: { temp: 33 },
    event: { eventId: 'water_leak', data: { water_level: 35 } },
  })
  await backend.control('device', { id: TANK, online: false })
  await backend.control('device', { id: SICK_BAY, online: true })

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
  expect(await outsider.heard()).toEqual([])
  const { data: notices } = await backend.call('/app-api/system/notify-message/my-page', { token: xiaolin })
  expect(notices.list.slice(0, 2).map((one: { templateTitle: string }) => one.templateTitle)).toEqual([
    '主缸管家：漏水告警',
    '主缸管家：温度过高',
  ])

  await owner.subscribe('unsub')
  await backend.control('device', { id: TANK, online: true })
  expect(await guest.heard()).toHaveLength(6)
  expect(await owner.heard()).toHaveLength(5)
  for (const one of [owner, guest, outsider]) one.close()
})

test('whoever looks after the animals reads once that a device stays away, or that it is too hot', async () => {
  const told = async (token: string) => {
    const { data } = await backend.call('/app-api/system/notify-message/my-page?pageSize=100', { token })
    return data.list
      .map((one: { templateTitle: string }) => one.templateTitle)
      .filter((one: string) => one.includes('：'))
  }
  await backend.control('device', { id: TERRARIUM_LAMP, properties: { temp: 45 } })
  await backend.control('device', { id: SICK_BAY, online: true })
  await backend.call('/app-api/iot/scene/enablescene?sceneId=102&enable=true', { token: xiaolin, body: {} })
  for (const id of [SICK_BAY, TANK]) await backend.control('device', { id, online: false })
  vi.advanceTimersByTime(9 * 60_000)
  expect([await told(xiaolin), await told(friend)]).toEqual([['雨林缸顶灯：温度过高'], []])
  vi.advanceTimersByTime(60 * 60_000)
  const tokens = [await backend.signIn('13800000001'), await backend.signIn('13800000003')]
  expect(await Promise.all(tokens.map(({ accessToken }) => told(accessToken)))).toEqual([
    ['检疫缸管家：已离线', '主缸管家：已离线', '雨林缸顶灯：温度过高'],
    ['主缸管家：已离线'],
  ])
  const { data } = await backend.call('/app-api/system/notify-message/my-page', { token: tokens[0]!.accessToken })
  expect(data.list[1].templateContent).toContain('智能场景“夏日清凉”暂停')
})

test('an alarm that comes again and again is one notice, and hides no other', async () => {
  for (const event of ['water_leak', 'over_tds', 'over_tds', 'over_tds']) {
    await backend.control('device', { id: TANK, event })
  }
  const { data } = await backend.call('/app-api/system/notify-message/my-page', { token: xiaolin })
  const titles = data.list.map((one: { templateTitle: string }) => one.templateTitle)
  expect(titles.slice(0, 2)).toEqual(['主缸管家：水质变差', '主缸管家：漏水告警'])
  expect(titles.filter((title: string) => title.includes('水质变差'))).toHaveLength(1)
})

test('a running program reports by itself', async () => {
  const { heard, close } = await listen(xiaolin, TANK)
  await device(xiaolin, `instance/${TANK}/function/start_drain`, {})
  vi.advanceTimersByTime(3000)
  const levels = (await heard()).map((one) => one.payload.properties?.liquid_level)
  expect(levels.filter((level) => level !== undefined)).toEqual([55, 50, 45])
  close()
})
