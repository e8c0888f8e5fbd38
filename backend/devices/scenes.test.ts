import { beforeEach, expect, test, vi } from 'vitest'
import type { SceneRecord } from '../../app/data/devices/scene'
import { Store } from '../core/store'
import { newDevice, valuesOf } from './device-simulation'
import { AQUARIUM_KEEPER } from './products'
import { type Comparison, SCENE_ACTIONS } from './scene-records'
import { compare, holds, isDue } from './scene-rules'
import { newDataDir, sampleBackend, startBackend } from '../testing'

const TANK = 4
const MAIN_TANK = '1965028713094516737'
const BREEDING_TANK = '1965031946202451969'
const PLANT_LIGHT = '1970096358231601153'

const backend = await sampleBackend()
let xiaolin: string
let friend: string
beforeEach(async () => {
  const sessions = await Promise.all(['13800000001', '13800000003'].map((mobile) => backend.signIn(mobile)))
  ;[xiaolin, friend] = sessions.map((one) => one.accessToken) as [string, string]
})

const call = (path: string, body?: unknown, method?: string, token = xiaolin) =>
  backend.call(`/app-api/iot/scene/${path}`, { token, body, method })
const list = async (token = xiaolin): Promise<SceneRecord[]> =>
  (await call(`list?spaceId=${TANK}`, undefined, 'GET', token)).data
const propertiesOf = async (device: string) => {
  const { data } = await backend.call(`/app-api/iot/device/instance/${device}/properties/latest`, { token: xiaolin })
  return Object.fromEntries(data.map((one: { property: string; value: unknown }) => [one.property, one.value]))
}
const lastLog = async () => {
  const body = { deviceId: MAIN_TANK, pageNo: 1, pageSize: 1 }
  const path = '/app-api/iot/device/logs/query'
  return (await backend.call(path, { token: xiaolin, body })).data.list[0]?.content
}

const write = (value: string, propertyId: string, wanted: unknown) => ({
  branches: [
    {
      then: [
        {
          parallel: true,
          actions: [
            {
              device: {
                selectorValues: [{ value }],
                message: { messageType: 'WRITE_PROPERTY', properties: { [propertyId]: { value: wanted } } },
              },
            },
          ],
        },
      ],
    },
  ],
})
const watching = (value: string, operator: string) => ({
  type: 'device',
  device: { selectorValues: [{ value }], operation: { operator } },
})

/** A scene of one task, enabled. */
async function sceneWith(sceneRule: object) {
  const { data: sceneId } = await call('create', { name: '晚安', spaceId: TANK, enabled: 0 })
  const { data: actionId, code } = await call('action/create', { actionName: '关灯', sceneRule })
  expect(code).toBe(0)
  await call(`bindactions?sceneId=${sceneId}&actionId=${actionId}`, {})
  await call(`enablescene?sceneId=${sceneId}&enable=true`, {})
  return { sceneId, actionId }
}

test('a timer goes off at its time, once, and only while its scene is on', async () => {
  const trigger = { type: 'timer', timer: { cron: '0 30 07 ? * 1,2,3,4,5' } }
  const { sceneId } = await sceneWith({ trigger, ...write(MAIN_TANK, 'light_on', false) })
  const isLit = async (at: string) => {
    await backend.control('clock', { at })
    return (await propertiesOf(MAIN_TANK)).light_on
  }
  expect(await isLit('2027-01-03T07:30:00')).toBe(true)
  expect(await isLit('2027-01-04T07:29:00')).toBe(true)
  expect(await isLit('2027-01-04T07:30:00')).toBe(false)
  expect(await lastLog()).toBe('智能场景“晚安”：照明：关闭')

  await backend.control('device', { id: MAIN_TANK, properties: { light_on: true } })
  await call(`enablescene?sceneId=${sceneId}&enable=false`, {})
  expect(await isLit('2027-01-05T07:30:00')).toBe(true)
})

test('a reading sets a scene off when it passes the threshold, not for as long as it stays there', async () => {
  const terms = [{ column: 'temp', termType: 'gt', value: '28' }]
  await sceneWith({ trigger: watching(MAIN_TANK, 'reportProperty'), terms, ...write(MAIN_TANK, 'fan_on', true) })
  const report = async (properties: object) => {
    await backend.control('device', { id: MAIN_TANK, properties })
    return (await propertiesOf(MAIN_TANK)).fan_on
  }
  expect(await report({ temp: 27 })).toBe(false)
  expect(await report({ temp: 29 })).toBe(true)
  expect(await report({ fan_on: false, temp: 30 })).toBe(false)
  expect([await report({ temp: 26 }), await report({ temp: 29 })]).toEqual([false, true])
})

test('animals are fed once for one condition, whatever else of the scene is changed', async () => {
  const trigger = watching(MAIN_TANK, 'reportProperty')
  const feeding = {
    messageType: 'INVOKE_FUNCTION',
    functionId: 'execute_feeding',
    inputs: [{ name: 'times', value: 1 }],
  }
  const actions = [{ device: { selectorValues: [{ value: MAIN_TANK }], message: feeding } }]
  const ruleFor = (value: number) => ({ trigger, terms: [{ column: 'temp', termType: 'gt', value }], actions })
  const { fed_portions: before } = await propertiesOf(MAIN_TANK)
  const fed = async () => {
    await backend.control('device', { id: MAIN_TANK, properties: { temp: 29 } })
    return Number((await propertiesOf(MAIN_TANK)).fed_portions) - Number(before)
  }
  const { sceneId, actionId } = await sceneWith(ruleFor(28))
  expect(await fed()).toBe(1)

  const update = (actionName: string, sceneRule: object) =>
    call('action/update', { id: actionId, actionName, sceneRule }, 'PUT')
  trigger.device.selectorValues = [{ value: MAIN_TANK, name: '新名字' }] as never
  await update('加餐', ruleFor(28))
  await call(`enablescene?sceneId=${sceneId}&enable=true`, {})
  await call('update', { id: sceneId, name: '早安', enabled: 1 }, 'PUT')
  expect(await fed()).toBe(1)

  await update('加餐', ruleFor(28.5))
  expect(await fed()).toBe(2)
})

test.each([
  ['temp', 'fan_on'],
  ['liquid_level', 'pump_on'],
])(
  '%s that hovers at a limit does not switch %s to and fro; it does once it has really moved',
  async (id, toSwitch) => {
    const trigger = watching(MAIN_TANK, 'reportProperty')
    for (const isOn of [true, false]) {
      const terms = [{ column: id, termType: isOn ? 'gt' : 'lt', value: 28 }]
      await sceneWith({ trigger, terms, ...write(MAIN_TANK, toSwitch, isOn) })
    }
    const step = id === 'temp' ? 0.1 : 1
    const states = []
    for (const steps of [-9, 1, -1, 1, -1, 2, -9, -1, 1, -1, 9, -1]) {
      await backend.control('device', { id: MAIN_TANK, properties: { [id]: 28 + steps * step } })
      states.push((await propertiesOf(MAIN_TANK))[toSwitch] ? 'on' : 'off')
    }
    expect(states.join(' ')).toBe('off on on on on on off off on on on off')
  },
)

test('water that hovers at its limit sets a scene off twice a day at most', () => {
  const start = Date.UTC(2027, 0, 1)
  for (const temp of [27.7, 28, 28.3]) {
    const tank = newDevice(AQUARIUM_KEEPER, start, { temp })
    let times = 0
    let last: Comparison = {}
    for (let time = start; time < start + 24 * 3600_000; time += 10_000) {
      const now = compare([{ column: 'temp', termType: 'gt', value: 28 }], valuesOf(tank, time), last)
      if (now.isMet && !last.isMet) times++
      last = now
    }
    expect(times).toBeGreaterThan(0)
    expect(times).toBeLessThanOrEqual(2)
  }
})

test('a device that comes online counts, one that was so all along does not', async () => {
  await sceneWith({ trigger: watching(PLANT_LIGHT, 'online'), ...write(MAIN_TANK, 'light_on', false) })
  const isLitAfter = async (online: boolean) => {
    await backend.control('device', { id: PLANT_LIGHT, online })
    return (await propertiesOf(MAIN_TANK)).light_on
  }
  expect([await isLitAfter(true), await isLitAfter(false), await isLitAfter(true)]).toEqual([true, true, false])
})

const newestNotice = async () =>
  (await backend.call('/app-api/system/notify-message/my-page?pageNo=1&pageSize=1', { token: xiaolin })).data.list[0]
const feeding = (value: string) => ({
  selectorValues: [{ value }],
  message: { functionId: 'execute_feeding', inputs: [{ name: 'times', value: 1 }] },
})

test('a feeder that was offline for a moment feeds then, unless somebody has; later its owner reads that it did not', async () => {
  const rule = (hour: number) => ({
    trigger: { type: 'timer', timer: { cron: `0 0 ${hour} * * ?` } },
    actions: [{ device: feeding(MAIN_TANK) }],
  })
  const { actionId } = await sceneWith(rule(8))
  const { fed_portions: before } = await propertiesOf(MAIN_TANK)
  const at = async (time: string, online: boolean, properties = {}) => {
    await backend.control('device', { id: MAIN_TANK, online, properties })
    await backend.control('clock', { at: `2027-${time}:00` })
    const { templateTitle, templateContent } = await newestNotice()
    const isTold = templateTitle === '智能场景“晚安”没有完成' && templateContent.startsWith('关灯：设备离线')
    return [Number((await propertiesOf(MAIN_TANK)).fed_portions) - Number(before), isTold]
  }
  expect(await at('01-04T08:00', false)).toEqual([0, false])
  expect(await at('01-04T08:02', true)).toEqual([1, false])
  expect(await at('01-04T08:03', true)).toEqual([1, false])
  // With the button on the feeder.
  expect(await at('01-05T08:00', false)).toEqual([1, false])
  expect(await at('01-05T08:02', false, { manual_feed: true })).toEqual([2, false])
  expect(await at('01-05T08:03', true)).toEqual([2, false])
  // Its owner has chosen another time.
  expect(await at('01-06T08:00', false)).toEqual([2, false])
  await call('action/update', { id: actionId, actionName: '关灯', sceneRule: rule(9) }, 'PUT')
  expect(await at('01-06T08:03', true)).toEqual([2, false])
  expect(await at('01-06T09:00', false)).toEqual([2, false])
  expect(await at('01-06T09:10', false)).toEqual([2, true])
  expect(await at('01-06T09:11', true)).toEqual([2, true])
})

test('a lamp that was offline for days is on its return as its scenes wanted it last; others are left alone', async () => {
  const lamps = [MAIN_TANK, BREEDING_TANK]
  const areLit = async () => Promise.all(lamps.map(async (id) => (await propertiesOf(id)).light_on))
  for (const [hour, light_on] of Object.entries({ 10: true, 18: false })) {
    const actions = lamps.map((value) => ({
      device: { selectorValues: [{ value }], message: { properties: { light_on } } },
    }))
    await sceneWith({ trigger: { type: 'timer', timer: { cron: `0 0 ${hour} * * ?` } }, actions })
  }
  await backend.control('device', { id: MAIN_TANK, online: false })
  for (const at of ['04T10', '04T18', '05T10', '05T18']) await backend.control('clock', { at: `2027-01-${at}:00:00` })
  expect(await areLit()).toEqual([true, false])
  await backend.control('device', { id: BREEDING_TANK, properties: { light_on: true } })
  await backend.control('device', { id: MAIN_TANK, online: true })
  expect(await areLit()).toEqual([false, true])
})

test('a heater that was offline while it got cold goes on when it is back, if it is still cold', async () => {
  const terms = [{ column: 'temp', termType: 'lt', value: 22 }]
  await sceneWith({ trigger: watching(PLANT_LIGHT, 'reportProperty'), terms, ...write(MAIN_TANK, 'heater_on', true) })
  const isHeatedAfter = async (warmth: number) => {
    await backend.control('device', { id: MAIN_TANK, properties: { heater_on: false }, online: false })
    await backend.control('device', { id: PLANT_LIGHT, properties: { temp: 24 } })
    await backend.control('device', { id: PLANT_LIGHT, properties: { temp: 18 } })
    for (const hour of [10, 11]) await backend.control('clock', { at: `2027-01-04T${hour}:00:00` })
    await backend.control('device', { id: PLANT_LIGHT, properties: { temp: warmth } })
    await backend.control('device', { id: MAIN_TANK, online: true })
    return (await propertiesOf(MAIN_TANK)).heater_on
  }
  expect([await isHeatedAfter(18), await isHeatedAfter(24)]).toEqual([true, false])
})

test('a scene ends with a word when its space is deleted, and no sensor rules the home that it has left', async () => {
  const terms = [{ column: 'temp', termType: 'lt', value: 22 }]
  await sceneWith({ trigger: watching(PLANT_LIGHT, 'reportProperty'), terms, ...write(MAIN_TANK, 'heater_on', false) })
  const move = { spaceId: 1, objectId: PLANT_LIGHT, objectType: 2 }
  await backend.call('/app-api/pet/space/updateBind', { token: xiaolin, method: 'PUT', body: move })
  await backend.control('device', { id: PLANT_LIGHT, properties: { temp: 18 } })
  expect((await propertiesOf(MAIN_TANK)).heater_on).toBe(true)
  expect((await newestNotice()).templateContent).toBe('关灯：设备已不在这个空间')

  await backend.call(`/app-api/pet/space/delete?id=${TANK}`, { token: xiaolin, method: 'DELETE' })
  expect(await newestNotice()).toMatchObject({
    templateTitle: '智能场景“晚安”已停止',
    templateContent: '空间已删除，关灯请先手动进行，再到新空间重新添加',
  })
})

test('a scene means all lamps, whichever a phone has chosen, and leaves each its colour', async () => {
  await sceneWith({
    trigger: { type: 'timer', timer: { cron: '0 0 22 * * ?' } },
    ...write(MAIN_TANK, 'light_on', false),
  })
  const choose = (lamp: number) =>
    backend.control('device', { id: MAIN_TANK, properties: { light_ctrl_sele_silent: lamp } })
  await choose(2)
  await backend.control('clock', { at: '2027-01-04T22:00:00' })
  const lamps = []
  for (const lamp of [0, 1, 2]) {
    await choose(lamp)
    const { light_on, light_color } = await propertiesOf(MAIN_TANK)
    lamps.push([light_on, light_color])
  }
  expect(lamps).toEqual([
    [false, 0xffd700],
    [false, 0x5cc8ff],
    [false, 0xb28dff],
  ])
})

test('scenes that do very much hold up nobody: their owner reads that it is too much', async () => {
  const { branches } = write(MAIN_TANK, 'light_brightness', 40)
  const actions = Array(20).fill(branches[0]!.then[0]!.actions[0])
  const logged = async () => {
    const body = { deviceId: MAIN_TANK, pageNo: 1, pageSize: 1 }
    return (await backend.call('/app-api/iot/device/logs/query', { token: xiaolin, body })).data.total
  }
  const before = await logged()
  await sceneWith({ trigger: { type: 'timer', timer: { cron: '0 * * * * ?' } }, actions })
  for (let minute = 10; minute < 40; minute++) await backend.control('clock', { at: `2027-01-04T08:${minute}:00` })
  const { data } = await backend.call('/app-api/system/notify-message/my-page?pageNo=1&pageSize=1', { token: xiaolin })
  expect(data.list[0].templateContent).toBe('关灯：场景动作太频繁，请检查它们是否互相触发')
  expect((await logged()) - before).toBeLessThanOrEqual(500)
})

test('what was due while the backend was away: a lamp follows, a meal does for ten minutes and once, then it is told', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-04T07:59:30') })
  const dataDir = newDataDir()
  let home = await startBackend(dataDir)
  let token = (await home.signIn('13800000001')).accessToken
  const ask = async (path: string, body?: unknown) => (await home.call(`/app-api/${path}`, { token, body })).data
  const message = {
    messageType: 'INVOKE_FUNCTION',
    functionId: 'execute_feeding',
    inputs: [{ name: 'times', value: 1 }],
  }
  const trigger = { type: 'timer', timer: { cron: '0 0 8 * * ?' } }
  const sceneRule = { trigger, actions: [{ device: { selectorValues: [{ value: MAIN_TANK }], message } }] }
  const sceneId = await ask('iot/scene/create', { name: '早餐', spaceId: TANK, enabled: 1 })
  const [lost, ...kept] = await Promise.all(
    Object.entries({ 坏了: sceneRule, 喂食: sceneRule, 关灯: { trigger, ...write(MAIN_TANK, 'light_on', false) } }).map(
      ([actionName, sceneRule]) => ask('iot/scene/action/create', { actionName, sceneRule }),
    ),
  )
  for (const id of [lost, ...kept]) await ask(`iot/scene/bindactions?sceneId=${sceneId}&actionId=${id}`, {})

  const latest = async (property: string) => {
    // The scenes look at the time now.
    await home.control('device', { id: MAIN_TANK })
    const values = await ask(`iot/device/instance/${MAIN_TANK}/properties/latest`)
    return values.find((one: { property: string }) => one.property === property).value
  }
  const portions = () => latest('fed_portions')
  const before = await portions()
  const restartAt = async (time: string) => {
    await home.stop()
    // As after damage to the disk.
    const store = new Store(dataDir)
    store.open(SCENE_ACTIONS).remove(lost)
    await store.close()
    vi.setSystemTime(new Date(time))
    home = await startBackend(dataDir)
    token = (await home.signIn('13800000001')).accessToken
  }
  await restartAt('2027-01-04T08:04:00')
  expect(await portions()).toBe(before + 1)
  vi.setSystemTime(new Date('2027-01-06T08:03:00'))
  await home.control('device', { id: MAIN_TANK })
  for (const time of ['07:59:50', '08:00:00', '08:01:00']) {
    vi.setSystemTime(new Date(`2027-01-04T${time}`))
    expect(await portions()).toBe(before + 1)
  }

  await home.control('device', { id: MAIN_TANK, properties: { light_on: true } })
  await restartAt('2027-01-06T08:30:00')
  for (const minute of [30, 31, 32]) {
    vi.setSystemTime(new Date(`2027-01-06T08:${minute}:00`))
    expect(await portions()).toBe(before + 1)
  }
  expect(await latest('light_on')).toBe(false)
  const { list: notices } = await ask('system/notify-message/my-page?pageNo=1&pageSize=1')
  expect(notices[0]).toMatchObject({
    templateTitle: '智能场景“早餐”没有完成',
    templateContent: '喂食：2027-01-05 08:00 到 2027-01-06 08:00 的 2 次，系统没有运行，需要的话请手动补上',
  })
  await home.stop()
  vi.useRealTimers()
})

test('scenes are their owner’s; guests neither see nor change them', async () => {
  const [own] = await list()
  expect((await list()).map((one) => !!one.isSystem).slice(0, 3)).toEqual([false, false, true])
  expect(await list(friend)).toEqual([])
  expect((await call(`delete?id=${own!.id}`, {}, 'DELETE', friend)).code).toBe(404)
  const sceneRule = { trigger: watching('1979012654387826689', 'online'), ...write(MAIN_TANK, 'light_on', false) }
  expect(await call('action/create', { actionName: '看看别人', sceneRule })).toMatchObject({
    msg: '设备不存在或已解绑',
  })
  // A guest may operate the tank, but nothing runs there behind its owner's back.
  const task = { actionName: '帮忙关灯', sceneRule: { ...sceneRule, trigger: watching(MAIN_TANK, 'online') } }
  expect((await call('action/create', task, 'POST', friend)).msg).toBe('只有设备主人可以这样做')
})

test.each<[what: string, rule: object]>([
  ['branches', { branches: [null] }],
  ['orders', { actions: [null] }],
  ['a term', { terms: [{ column: {}, termType: 'gt', value: 3 }] }],
  ['a range', { terms: [{ column: 'temp', termType: 'btw', value: 3 }] }],
  ['a time', { trigger: { type: 'timer', timer: { cron: 7 } } }],
  ['no time', { trigger: { type: 'timer' } }],
  ['more terms than there is time for', { terms: Array(21).fill({ column: 'temp', termType: 'gt', value: 3 }) }],
  [
    'more deeds than there is time for',
    {
      actions: [
        { device: { message: { properties: Object.fromEntries(Array.from({ length: 21 }, (_, i) => [i, 1])) } } },
      ],
    },
  ],
])('a rule that could not be carried out is refused: %s', async (_, rule) => {
  const sceneRule = { trigger: watching(MAIN_TANK, 'reportProperty'), ...rule }
  expect((await call('action/create', { actionName: '坏了', sceneRule })).msg).toContain('任务内容不正确')
})

test('two phones that delete a task each leave one; each change of the tasks is one of the scene', async () => {
  const [own] = await list()
  const [first, last] = (await call(`getactions?sceneId=${own!.id}`)).data
  const remove = ({ id }: { id: number }) => call(`removeactions?sceneId=${own!.id}&actionId=${id}`, {})
  expect([await remove(first), await remove(last), await remove(first)]).toMatchObject([
    { code: 0 },
    { msg: '至少保留一个任务' },
    { code: 0 },
  ])
  expect((await list())[0]!.updateTime).toBeGreaterThan(own!.updateTime!)
})

test('what a change leaves out stays as it was', async () => {
  const [own] = await list()
  await call('update', { id: own!.id, name: '早安' }, 'PUT')
  expect((await list())[0]).toEqual({ ...own, name: '早安', updateTime: expect.any(Number) })
})

test.each<[termType: string, value: unknown, reading: unknown, expected: boolean]>([
  ['gt', '9', 10, true],
  ['lte', { value: 10 }, 10, true],
  ['btw', ['20', '30'], 30, true],
  ['btw', [20, 30], 31, false],
  ['eq', true, true, true],
  ['eq', false, true, false],
  ['eq', '26.0', 26, true],
  ['eq', 'deep_blue', 'deep_blue', true],
])('%s %j holds for %j: %s', (termType, value, reading, expected) => {
  expect(holds({ column: 'properties.one.last', termType, value }, { one: reading })).toBe(expected)
})

test('times of other apps: an hour with weekdays beside it, and ranges', () => {
  const sunday = new Date('2027-01-03T07:30')
  expect(isDue({ once: { time: '07:30:00' }, when: [0, 6] }, sunday)).toBe(true)
  expect(isDue({ once: { time: '07:30:00' }, when: [1] }, sunday)).toBe(false)
  expect(isDue({ cron: '0 30 7 ? * 5-7' }, sunday)).toBe(true)
})

test('a timer in the hour that summer time skips goes off an hour later', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const dueAt = (cron: string) =>
    ['01:30', '03:30', '04:30'].filter((time) => isDue({ cron }, new Date(`2027-03-28T${time}`)))
  expect(dueAt('0 30 2 * * ?')).toEqual(['03:30'])
  expect(dueAt('0 30 1,3 * * ?')).toEqual(['01:30', '03:30'])
  vi.unstubAllEnvs()
})
