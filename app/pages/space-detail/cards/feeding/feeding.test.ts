import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { device, FakeSocket, openCard, openHome } from '../../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const FEED = 'POST /app-api/iot/device/instance/a/function/execute_feeding'
const MINUTE = 60_000

const VALUES = { feeding_guard_minute: 5, gateway_active: true, pump_gear: 1, pump_on: false }
const open = (id = 'feeding') => openCard(id, { ...VALUES })

test('three portions are fed once they are confirmed, and only once', async () => {
  const { answers, calls, shows, showConfirm } = await open()
  answers[FEED] = { code: 0, data: [] }
  await tapButton('减少')
  await tapButton('增加')
  await tapButton('增加')
  showConfirm.mockResolvedValueOnce(false)
  await tapButton('立即喂食3份')
  expect(showConfirm).toHaveBeenLastCalledWith({ title: '立即喂食', content: '确定要喂食 3 份吗？' })
  await tapButton('立即喂食3份')
  await shows('喂食成功 3 份')
  await tapButton('立即喂食3份')
  await shows('喂食中，请稍候...')
  expect(calls.filter(({ path }) => path.endsWith('execute_feeding')).map(({ body }) => body)).toEqual([{ times: 3 }])
})

test('the question names the feeder where there are several, and tells that another phone feeds meanwhile', async () => {
  const { link, showConfirm } = await openCard('feeding', VALUES, openHome([device('a'), device('b')]))
  const asked: unknown[] = []
  showConfirm.mockImplementationOnce(async (question) => {
    asked.push(question.content)
    FakeSocket.newest.say('/device/tank/a/properties/report', { properties: { just_fed: true } })
    asked.push(question.content)
    return false
  })
  link.resume()
  await vi.waitFor(() => FakeSocket.newest.open())
  await tapButton('立即喂食1份')
  expect(asked).toEqual(['确定要用“设备a”喂食 1 份吗？', '刚刚喂过了，确定要用“设备a”喂食 1 份吗？'])
})

test.each<[string, unknown, { toast?: string; asks?: string }]>([
  ['no answer', new TypeError('Failed to fetch'), { asks: '不确定是否已喂食' }],
  ['a gateway that gave up', () => new Response('<html>', { status: 504 }), { asks: '不确定是否已喂食' }],
  ['a refusal', { code: 1001, msg: '粮仓已空' }, { toast: '粮仓已空' }],
])('a failed feed says what is known: %s', async (_, answer, { toast, asks }) => {
  const { answers, shows, showConfirm } = await open()
  answers[FEED] = answer
  showConfirm.mockImplementation(async () => showConfirm.mock.calls.length === 1)
  await tapButton('立即喂食1份')
  if (toast) await shows(toast)
  else await vi.waitFor(() => expect(showConfirm).toHaveBeenCalledTimes(2))
  expect(showConfirm.mock.lastCall).toEqual([expect.objectContaining({ title: asks ?? '立即喂食' })])
})

test('the protection is a setting of the feeder', async () => {
  const { answers, shows, writes } = await open()
  await tapButton('喂食保护5分钟')
  await tapButton('10分钟')
  await tapButton('确定')
  await shows('喂食保护：10分钟')
  answers['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await tapButton('喂食保护10分钟')
  await tapButton('关闭')
  await tapButton('确定')
  await shows('设置失败，请重试')
  await tapButton('喂食保护10分钟')
  expect(writes()).toEqual([
    ['a', 'feeding_guard_minute', 10],
    ['a', 'feeding_guard_minute', 0],
  ])
})

test.each<[string, number, unknown, string]>([
  ['until it is over', 5.1, { code: 0, data: [] }, '喂食成功 1 份'],
  ['no longer than that by a clock that was a day ahead', -24 * 60, { code: 0, data: [] }, '喂食成功 1 份'],
  ['also when nobody knows whether they got anything', 5.1, new TypeError('Failed to fetch'), ''],
])('animals are left to eat in peace, also when the page was closed meanwhile: %s', async (_, end, answer, told) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const start = Date.now()
  const feeder = await open()
  feeder.answers[FEED] = answer
  feeder.showConfirm.mockResolvedValueOnce(true).mockResolvedValueOnce(false)
  await tapButton('立即喂食1份')
  if (told) await feeder.shows(told)
  else await vi.waitFor(() => expect(feeder.showConfirm).toHaveBeenCalledTimes(2))
  unmountAll()

  vi.setSystemTime(start + 2.5 * MINUTE)
  const pump = await open('pump')
  await tapButton('水泵控制')
  await pump.shows('喂食保护中，3分钟后可开启水泵')
  vi.setSystemTime(start + end * MINUTE)
  await tapButton('水泵控制')
  await pump.shows('水泵已开启')
})

test('of two tanks only the pump of the fed one rests', async () => {
  const home = openHome([device('a'), device('b')])
  home.values.b = { ...VALUES }
  const feeder = await openCard('feeding', VALUES, home)
  feeder.answers[FEED] = { code: 0, data: [] }
  await tapButton('立即喂食1份')
  await feeder.shows('喂食成功 1 份')
  unmountAll()

  const pump = await openCard('pump', VALUES, home)
  await tapButton('水泵控制')
  await pump.shows('喂食保护中，5分钟后可开启水泵')
  await tapButton('设备b在线')
  await tapButton('水泵控制')
  await pump.shows('水泵已开启')
  expect(pump.writes()).toEqual([['b', 'pump_on', true]])
})

test.each([
  ['its card', 'pump', '水泵控制'],
  ['the switches', 'switch', 'pump_on'],
])('a pump rests also after what another phone has fed, on %s', async (_, card, button) => {
  const properties = ['feeding_guard_minute', 'pump_gear', 'pump_on'].map((id) => ({
    id,
    name: id,
    valueType: { type: id === 'pump_on' ? 'boolean' : 'int' },
    expands: { type: ['write'], groupId: 'user' },
  }))
  const values = { ...VALUES, feeding_guard_since: Date.now() - 1.5 * MINUTE }
  const { shows, writes } = await openCard(card, values, openHome(), { properties })
  await tapButton(button)
  await shows('喂食保护中，4分钟后可开启水泵')
  expect(writes()).toEqual([])
})
