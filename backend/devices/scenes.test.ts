import { beforeEach, expect, test, vi } from 'vitest'
import type { SceneRecord } from '../../app/data/devices/scene'
import { Store } from '../core/store'
import { createSimulatedDevice, getDeviceValues } from './device-simulation'
import { AQUARIUM_KEEPER } from './products'
import { type ConditionState, SCENE_ACTIONS } from './scene-records'
import { evaluateCondition, isTermMet, isTimerDue } from './scene-rules'
import { createDataDir, startSharedBackend, startBackend } from '../testing'

const TANK = 4
const MAIN_TANK = '1965028713094516737'
const BREEDING_TANK = '1965031946202451969'
const PLANT_LIGHT = '1970096358231601153'

const backend = await startSharedBackend()
let xiaolin: string
let friend: string
beforeEach(async () => {
  const sessions = await Promise.all(['13800000001', '13800000003'].map((mobile) => backend.signIn(mobile)))
  ;[xiaolin, friend] = sessions.map((one) => one.accessToken) as [string, string]
})

const call = (path: string, body?: unknown, method?: string, token = xiaolin) =>
  backend.call(`/app-api/iot/scene/${path}`, { token, body, method })
const listScenes = async (token = xiaolin): Promise<SceneRecord[]> =>
  (await call(`list?spaceId=${TANK}`, undefined, 'GET', token)).data
const getProperties = async (device: string) => {
  const { data } = await backend.call(`/app-api/iot/device/instance/${device}/properties/latest`, { token: xiaolin })
  return Object.fromEntries(data.map((one: { property: string; value: unknown }) => [one.property, one.value]))
}
const getLastLog = async () => {
  const body = { deviceId: MAIN_TANK, pageNo: 1, pageSize: 1 }
  const path = '/app-api/iot/device/logs/query'
  return (await backend.call(path, { token: xiaolin, body })).data.list[0]?.content
}

const createWriteRule = (deviceId: string, propertyId: string, newValue: unknown) => ({
  branches: [
    {
      then: [
        {
          parallel: true,
          actions: [
            {
              device: {
                selectorValues: [{ value: deviceId }],
                message: { messageType: 'WRITE_PROPERTY', properties: { [propertyId]: { value: newValue } } },
              },
            },
          ],
        },
      ],
    },
  ],
})
const createDeviceTrigger = (deviceId: string, operator: string) => ({
  type: 'device',
  device: { selectorValues: [{ value: deviceId }], operation: { operator } },
})

/** Creates an enabled scene with one task. */
async function createEnabledScene(sceneRule: object) {
  const { data: sceneId } = await call('create', { name: '晚安', spaceId: TANK, enabled: 0 })
  const { data: actionId, code } = await call('action/create', { actionName: '关灯', sceneRule })
  expect(code).toBe(0)
  await call(`bindactions?sceneId=${sceneId}&actionId=${actionId}`, {})
  await call(`enablescene?sceneId=${sceneId}&enable=true`, {})
  return { sceneId, actionId }
}

test('runs a timer once at its time, if its scene is enabled', async () => {
  const trigger = { type: 'timer', timer: { cron: '0 30 07 ? * 1,2,3,4,5' } }
  const { sceneId } = await createEnabledScene({ trigger, ...createWriteRule(MAIN_TANK, 'light_on', false) })
  const isLightOnAt = async (time: string) => {
    await backend.callTestRoute('clock', { at: time })
    return (await getProperties(MAIN_TANK)).light_on
  }
  expect(await isLightOnAt('2027-01-03T07:30:00')).toBe(true)
  expect(await isLightOnAt('2027-01-04T07:29:00')).toBe(true)
  expect(await isLightOnAt('2027-01-04T07:30:00')).toBe(false)
  expect(await getLastLog()).toBe('智能场景“晚安”：照明：关闭')

  await backend.callTestRoute('device', { id: MAIN_TANK, properties: { light_on: true } })
  await call(`enablescene?sceneId=${sceneId}&enable=false`, {})
  expect(await isLightOnAt('2027-01-05T07:30:00')).toBe(true)
})

test('runs a task once when a reading passes the limit, not for as long as it stays there', async () => {
  const terms = [{ column: 'temp', termType: 'gt', value: '28' }]
  await createEnabledScene({
    trigger: createDeviceTrigger(MAIN_TANK, 'reportProperty'),
    terms,
    ...createWriteRule(MAIN_TANK, 'fan_on', true),
  })
  const reportAndGetFan = async (properties: object) => {
    await backend.callTestRoute('device', { id: MAIN_TANK, properties })
    return (await getProperties(MAIN_TANK)).fan_on
  }
  expect(await reportAndGetFan({ temp: 27 })).toBe(false)
  expect(await reportAndGetFan({ temp: 29 })).toBe(true)
  expect(await reportAndGetFan({ fan_on: false, temp: 30 })).toBe(false)
  expect([await reportAndGetFan({ temp: 26 }), await reportAndGetFan({ temp: 29 })]).toEqual([false, true])
})

test('feeds only once for the same condition, even if other parts of the scene change', async () => {
  const trigger = createDeviceTrigger(MAIN_TANK, 'reportProperty')
  const feedingMessage = {
    messageType: 'INVOKE_FUNCTION',
    functionId: 'execute_feeding',
    inputs: [{ name: 'times', value: 1 }],
  }
  const actions = [{ device: { selectorValues: [{ value: MAIN_TANK }], message: feedingMessage } }]
  const createSceneRule = (value: number) => ({ trigger, terms: [{ column: 'temp', termType: 'gt', value }], actions })
  const { fed_portions: portionsBefore } = await getProperties(MAIN_TANK)
  const getPortions = async () => {
    await backend.callTestRoute('device', { id: MAIN_TANK, properties: { temp: 29 } })
    return Number((await getProperties(MAIN_TANK)).fed_portions) - Number(portionsBefore)
  }
  const { sceneId, actionId } = await createEnabledScene(createSceneRule(28))
  expect(await getPortions()).toBe(1)

  const update = (actionName: string, sceneRule: object) =>
    call('action/update', { id: actionId, actionName, sceneRule }, 'PUT')
  trigger.device.selectorValues = [{ value: MAIN_TANK, name: '新名字' }] as never
  await update('加餐', createSceneRule(28))
  await call(`enablescene?sceneId=${sceneId}&enable=true`, {})
  await call('update', { id: sceneId, name: '早安', enabled: 1 }, 'PUT')
  expect(await getPortions()).toBe(1)

  await update('加餐', createSceneRule(28.5))
  expect(await getPortions()).toBe(2)
})

test.each([
  ['temp', 'fan_on'],
  ['liquid_level', 'pump_on'],
])('ignores small changes of %s near a limit and switches %s only after larger ones', async (id, toSwitch) => {
  const trigger = createDeviceTrigger(MAIN_TANK, 'reportProperty')
  for (const isOn of [true, false]) {
    const terms = [{ column: id, termType: isOn ? 'gt' : 'lt', value: 28 }]
    await createEnabledScene({ trigger, terms, ...createWriteRule(MAIN_TANK, toSwitch, isOn) })
  }
  const step = id === 'temp' ? 0.1 : 1
  const states = []
  for (const steps of [-9, 1, -1, 1, -1, 2, -9, -1, 1, -1, 9, -1]) {
    await backend.callTestRoute('device', { id: MAIN_TANK, properties: { [id]: 28 + steps * step } })
    states.push((await getProperties(MAIN_TANK))[toSwitch] ? 'on' : 'off')
  }
  expect(states.join(' ')).toBe('off on on on on on off off on on on off')
})

test('runs a task at most twice a day when the temperature stays near its limit', () => {
  const start = Date.UTC(2027, 0, 1)
  for (const temp of [27.7, 28, 28.3]) {
    const tank = createSimulatedDevice(AQUARIUM_KEEPER, start, { temp })
    let times = 0
    let last: ConditionState = {}
    for (let time = start; time < start + 24 * 3600_000; time += 10_000) {
      const now = evaluateCondition([{ column: 'temp', termType: 'gt', value: 28 }], getDeviceValues(tank, time), last)
      if (now.isMet && !last.isMet) times++
      last = now
    }
    expect(times).toBeGreaterThan(0)
    expect(times).toBeLessThanOrEqual(2)
  }
})

test('runs a task when a device comes online, but not if it has been online all the time', async () => {
  await createEnabledScene({
    trigger: createDeviceTrigger(PLANT_LIGHT, 'online'),
    ...createWriteRule(MAIN_TANK, 'light_on', false),
  })
  const isLightOnAfter = async (online: boolean) => {
    await backend.callTestRoute('device', { id: PLANT_LIGHT, online })
    return (await getProperties(MAIN_TANK)).light_on
  }
  expect([await isLightOnAfter(true), await isLightOnAfter(false), await isLightOnAfter(true)]).toEqual([
    true,
    true,
    false,
  ])
})

const getNewestNotice = async () =>
  (await backend.call('/app-api/system/notify-message/my-page?pageNo=1&pageSize=1', { token: xiaolin })).data.list[0]
const createFeedingCommand = (value: string) => ({
  selectorValues: [{ value }],
  message: { functionId: 'execute_feeding', inputs: [{ name: 'times', value: 1 }] },
})

test('feeds up to ten minutes late after an outage, unless somebody has fed by hand, then adds a notice instead', async () => {
  const rule = (hour: number) => ({
    trigger: { type: 'timer', timer: { cron: `0 0 ${hour} * * ?` } },
    actions: [{ device: createFeedingCommand(MAIN_TANK) }],
  })
  const { actionId } = await createEnabledScene(rule(8))
  const { fed_portions: portionsBefore } = await getProperties(MAIN_TANK)
  const setTimeAndCount = async (time: string, online: boolean, properties = {}) => {
    await backend.callTestRoute('device', { id: MAIN_TANK, online, properties })
    await backend.callTestRoute('clock', { at: `2027-${time}:00` })
    const { templateTitle, templateContent } = await getNewestNotice()
    const hasNotice = templateTitle === '智能场景“晚安”没有完成' && templateContent.startsWith('关灯：设备离线')
    return [Number((await getProperties(MAIN_TANK)).fed_portions) - Number(portionsBefore), hasNotice]
  }
  expect(await setTimeAndCount('01-04T08:00', false)).toEqual([0, false])
  expect(await setTimeAndCount('01-04T08:02', true)).toEqual([1, false])
  expect(await setTimeAndCount('01-04T08:03', true)).toEqual([1, false])
  // Somebody presses the button of the feeder.
  expect(await setTimeAndCount('01-05T08:00', false)).toEqual([1, false])
  expect(await setTimeAndCount('01-05T08:02', false, { manual_feed: true })).toEqual([2, false])
  expect(await setTimeAndCount('01-05T08:03', true)).toEqual([2, false])
  // The owner chooses another time.
  expect(await setTimeAndCount('01-06T08:00', false)).toEqual([2, false])
  await call('action/update', { id: actionId, actionName: '关灯', sceneRule: rule(9) }, 'PUT')
  expect(await setTimeAndCount('01-06T08:03', true)).toEqual([2, false])
  expect(await setTimeAndCount('01-06T09:00', false)).toEqual([2, false])
  expect(await setTimeAndCount('01-06T09:10', false)).toEqual([2, true])
  expect(await setTimeAndCount('01-06T09:11', true)).toEqual([2, true])
})

test('applies the latest setting to a lamp that was offline for days, and doesn’t change others', async () => {
  const lamps = [MAIN_TANK, BREEDING_TANK]
  const getLights = async () => Promise.all(lamps.map(async (id) => (await getProperties(id)).light_on))
  for (const [hour, light_on] of Object.entries({ 10: true, 18: false })) {
    const actions = lamps.map((value) => ({
      device: { selectorValues: [{ value }], message: { properties: { light_on } } },
    }))
    await createEnabledScene({ trigger: { type: 'timer', timer: { cron: `0 0 ${hour} * * ?` } }, actions })
  }
  await backend.callTestRoute('device', { id: MAIN_TANK, online: false })
  for (const at of ['04T10', '04T18', '05T10', '05T18'])
    await backend.callTestRoute('clock', { at: `2027-01-${at}:00:00` })
  expect(await getLights()).toEqual([true, false])
  await backend.callTestRoute('device', { id: BREEDING_TANK, properties: { light_on: true } })
  await backend.callTestRoute('device', { id: MAIN_TANK, online: true })
  expect(await getLights()).toEqual([false, true])
})

test('switches a heater on after an outage if it is still cold', async () => {
  const terms = [{ column: 'temp', termType: 'lt', value: 22 }]
  await createEnabledScene({
    trigger: createDeviceTrigger(PLANT_LIGHT, 'reportProperty'),
    terms,
    ...createWriteRule(MAIN_TANK, 'heater_on', true),
  })
  const isHeaterOnAfter = async (temperature: number) => {
    await backend.callTestRoute('device', { id: MAIN_TANK, properties: { heater_on: false }, online: false })
    await backend.callTestRoute('device', { id: PLANT_LIGHT, properties: { temp: 24 } })
    await backend.callTestRoute('device', { id: PLANT_LIGHT, properties: { temp: 18 } })
    for (const hour of [10, 11]) await backend.callTestRoute('clock', { at: `2027-01-04T${hour}:00:00` })
    await backend.callTestRoute('device', { id: PLANT_LIGHT, properties: { temp: temperature } })
    await backend.callTestRoute('device', { id: MAIN_TANK, online: true })
    return (await getProperties(MAIN_TANK)).heater_on
  }
  expect([await isHeaterOnAfter(18), await isHeaterOnAfter(24)]).toEqual([true, false])
})

test('ignores sensors that are in another space now, and adds a notice when the space of a scene is deleted', async () => {
  const terms = [{ column: 'temp', termType: 'lt', value: 22 }]
  await createEnabledScene({
    trigger: createDeviceTrigger(PLANT_LIGHT, 'reportProperty'),
    terms,
    ...createWriteRule(MAIN_TANK, 'heater_on', false),
  })
  const move = { spaceId: 1, objectId: PLANT_LIGHT, objectType: 2 }
  await backend.call('/app-api/pet/space/updateBind', { token: xiaolin, method: 'PUT', body: move })
  await backend.callTestRoute('device', { id: PLANT_LIGHT, properties: { temp: 18 } })
  expect((await getProperties(MAIN_TANK)).heater_on).toBe(true)
  expect((await getNewestNotice()).templateContent).toBe('关灯：设备已不在这个空间')

  await backend.call(`/app-api/pet/space/delete?id=${TANK}`, { token: xiaolin, method: 'DELETE' })
  expect(await getNewestNotice()).toMatchObject({
    templateTitle: '智能场景“晚安”已停止',
    templateContent: '空间已删除，关灯请先手动进行，再到新空间重新添加',
  })
})

test('switches all lamps and keeps their colours, no matter which lamp is selected', async () => {
  await createEnabledScene({
    trigger: { type: 'timer', timer: { cron: '0 0 22 * * ?' } },
    ...createWriteRule(MAIN_TANK, 'light_on', false),
  })
  const selectLamp = (lamp: number) =>
    backend.callTestRoute('device', { id: MAIN_TANK, properties: { light_ctrl_sele_silent: lamp } })
  await selectLamp(2)
  await backend.callTestRoute('clock', { at: '2027-01-04T22:00:00' })
  const lamps = []
  for (const lamp of [0, 1, 2]) {
    await selectLamp(lamp)
    const { light_on, light_color } = await getProperties(MAIN_TANK)
    lamps.push([light_on, light_color])
  }
  expect(lamps).toEqual([
    [false, 0xffd700],
    [false, 0x5cc8ff],
    [false, 0xb28dff],
  ])
})

test('stops scenes that send too many commands and adds a notice', async () => {
  const { branches } = createWriteRule(MAIN_TANK, 'light_brightness', 40)
  const actions = Array(20).fill(branches[0]!.then[0]!.actions[0])
  const countLogs = async () => {
    const body = { deviceId: MAIN_TANK, pageNo: 1, pageSize: 1 }
    return (await backend.call('/app-api/iot/device/logs/query', { token: xiaolin, body })).data.total
  }
  const logsBefore = await countLogs()
  await createEnabledScene({ trigger: { type: 'timer', timer: { cron: '0 * * * * ?' } }, actions })
  for (let minute = 10; minute < 40; minute++)
    await backend.callTestRoute('clock', { at: `2027-01-04T08:${minute}:00` })
  const { data } = await backend.call('/app-api/system/notify-message/my-page?pageNo=1&pageSize=1', { token: xiaolin })
  expect(data.list[0].templateContent).toBe('关灯：场景动作太频繁，请检查它们是否互相触发')
  expect((await countLogs()) - logsBefore).toBeLessThanOrEqual(500)
})

test('catches up after a restart: always with lamps, only up to ten minutes late with feeding, else with a notice', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-04T07:59:30') })
  const dataDir = createDataDir()
  let server = await startBackend(dataDir)
  let token = (await server.signIn('13800000001')).accessToken
  const ask = async (path: string, body?: unknown) => (await server.call(`/app-api/${path}`, { token, body })).data
  const message = {
    messageType: 'INVOKE_FUNCTION',
    functionId: 'execute_feeding',
    inputs: [{ name: 'times', value: 1 }],
  }
  const trigger = { type: 'timer', timer: { cron: '0 0 8 * * ?' } }
  const sceneRule = { trigger, actions: [{ device: { selectorValues: [{ value: MAIN_TANK }], message } }] }
  const sceneId = await ask('iot/scene/create', { name: '早餐', spaceId: TANK, enabled: 1 })
  const [lost, ...kept] = await Promise.all(
    Object.entries({
      坏了: sceneRule,
      喂食: sceneRule,
      关灯: { trigger, ...createWriteRule(MAIN_TANK, 'light_on', false) },
    }).map(([actionName, sceneRule]) => ask('iot/scene/action/create', { actionName, sceneRule })),
  )
  for (const id of [lost, ...kept]) await ask(`iot/scene/bindactions?sceneId=${sceneId}&actionId=${id}`, {})

  const getProperty = async (property: string) => {
    // Any change of a device makes the backend check the scenes at once.
    await server.callTestRoute('device', { id: MAIN_TANK })
    const values = await ask(`iot/device/instance/${MAIN_TANK}/properties/latest`)
    return values.find((one: { property: string }) => one.property === property).value
  }
  const getPortions = () => getProperty('fed_portions')
  const portionsBefore = await getPortions()
  const restartAt = async (time: string) => {
    await server.stop()
    // Removes the task, as if the disk were damaged.
    const store = new Store(dataDir)
    store.open(SCENE_ACTIONS).remove(lost)
    await store.close()
    vi.setSystemTime(new Date(time))
    server = await startBackend(dataDir)
    token = (await server.signIn('13800000001')).accessToken
  }
  await restartAt('2027-01-04T08:04:00')
  expect(await getPortions()).toBe(portionsBefore + 1)
  vi.setSystemTime(new Date('2027-01-06T08:03:00'))
  await server.callTestRoute('device', { id: MAIN_TANK })
  for (const time of ['07:59:50', '08:00:00', '08:01:00']) {
    vi.setSystemTime(new Date(`2027-01-04T${time}`))
    expect(await getPortions()).toBe(portionsBefore + 1)
  }

  await server.callTestRoute('device', { id: MAIN_TANK, properties: { light_on: true } })
  await restartAt('2027-01-06T08:30:00')
  for (const minute of [30, 31, 32]) {
    vi.setSystemTime(new Date(`2027-01-06T08:${minute}:00`))
    expect(await getPortions()).toBe(portionsBefore + 1)
  }
  expect(await getProperty('light_on')).toBe(false)
  const { list: notices } = await ask('system/notify-message/my-page?pageNo=1&pageSize=1')
  expect(notices[0]).toMatchObject({
    templateTitle: '智能场景“早餐”没有完成',
    templateContent: '喂食：2027-01-05 08:00 到 2027-01-06 08:00 的 2 次，系统没有运行，需要的话请手动补上',
  })
  await server.stop()
  vi.useRealTimers()
})

test('lets only the owner see and change scenes', async () => {
  const [scene] = await listScenes()
  expect((await listScenes()).map((one) => !!one.isSystem).slice(0, 3)).toEqual([false, false, true])
  expect(await listScenes(friend)).toEqual([])
  expect((await call(`delete?id=${scene!.id}`, {}, 'DELETE', friend)).code).toBe(404)
  const sceneRule = {
    trigger: createDeviceTrigger('1979012654387826689', 'online'),
    ...createWriteRule(MAIN_TANK, 'light_on', false),
  }
  expect(await call('action/create', { actionName: '看看别人', sceneRule })).toMatchObject({
    msg: '设备不存在或已解绑',
  })
  // A friend may control the tank, but can't create tasks that its owner doesn't see.
  const task = {
    actionName: '帮忙关灯',
    sceneRule: { ...sceneRule, trigger: createDeviceTrigger(MAIN_TANK, 'online') },
  }
  expect((await call('action/create', task, 'POST', friend)).msg).toBe('只有设备主人可以这样做')
})

test.each<[what: string, rule: object]>([
  ['branches', { branches: [null] }],
  ['commands', { actions: [null] }],
  ['terms', { terms: [{ column: {}, termType: 'gt', value: 3 }] }],
  ['ranges', { terms: [{ column: 'temp', termType: 'btw', value: 3 }] }],
  ['times', { trigger: { type: 'timer', timer: { cron: 7 } } }],
  ['timers', { trigger: { type: 'timer' } }],
  ['conditions, because they are too long', { terms: Array(21).fill({ column: 'temp', termType: 'gt', value: 3 }) }],
  [
    'actions, because there are too many',
    {
      actions: [
        { device: { message: { properties: Object.fromEntries(Array.from({ length: 21 }, (_, i) => [i, 1])) } } },
      ],
    },
  ],
])('refuses a rule with invalid %s', async (_, rule) => {
  const sceneRule = { trigger: createDeviceTrigger(MAIN_TANK, 'reportProperty'), ...rule }
  expect((await call('action/create', { actionName: '坏了', sceneRule })).msg).toContain('任务内容不正确')
})

test('keeps the last task of a scene, and updates the time of the scene when a task is removed', async () => {
  const [scene] = await listScenes()
  const [firstAction, lastAction] = (await call(`getactions?sceneId=${scene!.id}`)).data
  const remove = ({ id }: { id: number }) => call(`removeactions?sceneId=${scene!.id}&actionId=${id}`, {})
  expect([await remove(firstAction), await remove(lastAction), await remove(firstAction)]).toMatchObject([
    { code: 0 },
    { msg: '至少保留一个任务' },
    { code: 0 },
  ])
  expect((await listScenes())[0]!.updateTime).toBeGreaterThan(scene!.updateTime!)
})

test('keeps fields that an update doesn’t contain', async () => {
  const [scene] = await listScenes()
  await call('update', { id: scene!.id, name: '早安' }, 'PUT')
  expect((await listScenes())[0]).toEqual({ ...scene, name: '早安', updateTime: expect.any(Number) })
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
])('checks %s %j for the reading %j: %s', (termType, value, reading, expected) => {
  expect(isTermMet({ column: 'properties.one.last', termType, value }, { one: reading })).toBe(expected)
})

test('reads timers in the formats of other apps', () => {
  const sunday = new Date('2027-01-03T07:30')
  expect(isTimerDue({ once: { time: '07:30:00' }, when: [0, 6] }, sunday)).toBe(true)
  expect(isTimerDue({ once: { time: '07:30:00' }, when: [1] }, sunday)).toBe(false)
  expect(isTimerDue({ cron: '0 30 7 ? * 5-7' }, sunday)).toBe(true)
})

test('runs a timer an hour later if summer time skips its hour', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const dueAt = (cron: string) =>
    ['01:30', '03:30', '04:30'].filter((time) => isTimerDue({ cron }, new Date(`2027-03-28T${time}`)))
  expect(dueAt('0 30 2 * * ?')).toEqual(['03:30'])
  expect(dueAt('0 30 1,3 * * ?')).toEqual(['01:30', '03:30'])
  vi.unstubAllEnvs()
})
