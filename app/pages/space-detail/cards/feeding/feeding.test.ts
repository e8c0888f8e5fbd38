import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { createDeviceRecord, FakeDeviceSocket, openCard, createTestSpace } from '../../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const FEED = 'POST /app-api/iot/device/instance/a/function/execute_feeding'
const MINUTE = 60_000

const VALUES = { feeding_guard_minute: 5, gateway_active: true, pump_gear: 1, pump_on: false }
const openCardWithValues = (id = 'feeding') => openCard(id, { ...VALUES })

test('feeds three portions after a confirmation, and ignores a second order while feeding', async () => {
  const { replies, requests, waitForToast, showConfirm } = await openCardWithValues()
  replies[FEED] = { code: 0, data: [] }
  await tapButton('减少')
  await tapButton('增加')
  await tapButton('增加')
  showConfirm.mockResolvedValueOnce(false)
  await tapButton('立即喂食3份')
  expect(showConfirm).toHaveBeenLastCalledWith({ title: '立即喂食', content: '确定要喂食 3 份吗？' })
  await tapButton('立即喂食3份')
  await waitForToast('喂食成功 3 份')
  await tapButton('立即喂食3份')
  await waitForToast('喂食中，请稍候...')
  expect(requests.filter(({ path }) => path.endsWith('execute_feeding')).map(({ body }) => body)).toEqual([
    { times: 3 },
  ])
})

test('names the feeder in the question if there are several, and warns if another phone has just fed', async () => {
  const { link, showConfirm } = await openCard(
    'feeding',
    VALUES,
    createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')]),
  )
  const questions: unknown[] = []
  showConfirm.mockImplementationOnce(async (question) => {
    questions.push(question.content)
    FakeDeviceSocket.newest.receiveMessage('/device/tank/a/properties/report', { properties: { just_fed: true } })
    questions.push(question.content)
    return false
  })
  link.resumeUpdates()
  await vi.waitFor(() => FakeDeviceSocket.newest.acceptConnection())
  await tapButton('立即喂食1份')
  expect(questions).toEqual(['确定要用“设备a”喂食 1 份吗？', '刚刚喂过了，确定要用“设备a”喂食 1 份吗？'])
})

test.each<[string, unknown, { toast?: string; asks?: string }]>([
  ['no reply', new TypeError('Failed to fetch'), { asks: '不确定是否已喂食' }],
  ['a timeout of the gateway', () => new Response('<html>', { status: 504 }), { asks: '不确定是否已喂食' }],
  ['an error of the feeder', { code: 1001, msg: '粮仓已空' }, { toast: '粮仓已空' }],
])('shows what is known about a feed after %s', async (_, reply, { toast, asks }) => {
  const { replies, waitForToast, showConfirm } = await openCardWithValues()
  replies[FEED] = reply
  showConfirm.mockImplementation(async () => showConfirm.mock.calls.length === 1)
  await tapButton('立即喂食1份')
  if (toast) await waitForToast(toast)
  else await vi.waitFor(() => expect(showConfirm).toHaveBeenCalledTimes(2))
  expect(showConfirm.mock.lastCall).toEqual([expect.objectContaining({ title: asks ?? '立即喂食' })])
})

test('stores the duration of the feed protection on the feeder', async () => {
  const { replies, waitForToast, getPropertyWrites } = await openCardWithValues()
  await tapButton('喂食保护5分钟')
  await tapButton('10分钟')
  await tapButton('确定')
  await waitForToast('喂食保护：10分钟')
  replies['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await tapButton('喂食保护10分钟')
  await tapButton('关闭')
  await tapButton('确定')
  await waitForToast('设置失败，请重试')
  await tapButton('喂食保护10分钟')
  expect(getPropertyWrites()).toEqual([
    ['a', 'feeding_guard_minute', 10],
    ['a', 'feeding_guard_minute', 0],
  ])
})

test.each<[string, number, unknown, string]>([
  ['until the protection ends', 5.1, { code: 0, data: [] }, '喂食成功 1 份'],
  [
    'no longer than that if the clock was a day ahead during the feed',
    -24 * 60,
    { code: 0, data: [] },
    '喂食成功 1 份',
  ],
  ['also if the reply of the feeder got lost', 5.1, new TypeError('Failed to fetch'), ''],
])('keeps the pump off after a feed, even on the next visit: %s', async (_, endMinute, reply, toast) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const start = Date.now()
  const feeder = await openCardWithValues()
  feeder.replies[FEED] = reply
  feeder.showConfirm.mockResolvedValueOnce(true).mockResolvedValueOnce(false)
  await tapButton('立即喂食1份')
  if (toast) await feeder.waitForToast(toast)
  else await vi.waitFor(() => expect(feeder.showConfirm).toHaveBeenCalledTimes(2))
  unmountAll()

  vi.setSystemTime(start + 2.5 * MINUTE)
  const pump = await openCardWithValues('pump')
  await tapButton('水泵控制')
  await pump.waitForToast('喂食保护中，3分钟后可开启水泵')
  vi.setSystemTime(start + endMinute * MINUTE)
  await tapButton('水泵控制')
  await pump.waitForToast('水泵已开启')
})

test('keeps only the pump of the tank off in which the animals were fed', async () => {
  const home = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  home.values.b = { ...VALUES }
  const feeder = await openCard('feeding', VALUES, home)
  feeder.replies[FEED] = { code: 0, data: [] }
  await tapButton('立即喂食1份')
  await feeder.waitForToast('喂食成功 1 份')
  unmountAll()

  const pump = await openCard('pump', VALUES, home)
  await tapButton('水泵控制')
  await pump.waitForToast('喂食保护中，5分钟后可开启水泵')
  await tapButton('设备b在线')
  await tapButton('水泵控制')
  await pump.waitForToast('水泵已开启')
  expect(pump.getPropertyWrites()).toEqual([['b', 'pump_on', true]])
})

test.each([
  ['the pump card', 'pump', '水泵控制'],
  ['the card with switches', 'switch', 'pump_on'],
])('keeps the pump off after a feed by another phone, on %s', async (_, card, button) => {
  const properties = ['feeding_guard_minute', 'pump_gear', 'pump_on'].map((id) => ({
    id,
    name: id,
    valueType: { type: id === 'pump_on' ? 'boolean' : 'int' },
    expands: { type: ['write'], groupId: 'user' },
  }))
  const values = { ...VALUES, feeding_guard_since: Date.now() - 1.5 * MINUTE }
  const { waitForToast, getPropertyWrites } = await openCard(card, values, createTestSpace(), { properties })
  await tapButton(button)
  await waitForToast('喂食保护中，4分钟后可开启水泵')
  expect(getPropertyWrites()).toEqual([])
})
