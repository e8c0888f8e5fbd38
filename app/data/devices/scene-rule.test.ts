import { describe, expect, test } from 'vitest'
import type { ThingProperty } from './device'
import type { ModelOf } from './scene-catalogue'
import {
  convertConfigToTask,
  convertTaskToSceneRule,
  convertTimeToCron,
  parseCronExpression,
  type SceneRule,
} from './scene-rule'
import { newTask, type SceneTaskRecord, type TaskAction, type TaskCondition } from './scene-task'
import type { ThingLists } from './thing-model'

const property = (id: string, type: string, more: object = {}): ThingProperty => ({
  id,
  name: id,
  valueType: { type, ...more },
})
const MODEL: ThingLists = {
  properties: [
    property('light_on', 'boolean'),
    property('dim_brightness', 'int', { unit: 'percent', min: 0, max: 255 }),
    property('gear', 'enum', { elements: [{ value: 1, text: '1档' }] }),
  ],
  functions: [],
  events: [],
}
const withModel: ModelOf = () => MODEL
const withoutModel: ModelOf = () => null
const SCENE = { id: 88, name: 'Morning' }
const LAMP = { device: '501', deviceName: 'Tank light', productId: 'P1' }
const SENSOR = { device: '502', deviceName: 'Sensor', productId: 'P2' }
const FEEDER = { device: '503', deviceName: 'Feeder', productId: 'P3' }

type Parts = Partial<Omit<SceneTaskRecord, 'condition' | 'action'>> & {
  condition?: Partial<TaskCondition>
  action?: Partial<TaskAction>
}
function taskWith({ condition, action, ...rest }: Parts): SceneTaskRecord {
  const task = newTask()
  return { ...task, ...rest, condition: { ...task.condition, ...condition }, action: { ...task.action, ...action } }
}
const read = (config: unknown, modelOf = withModel) =>
  convertConfigToTask(config, { id: 7, name: 'Lights on' }, modelOf)
const write = (task: SceneTaskRecord, modelOf = withModel) => convertTaskToSceneRule(task, SCENE, modelOf)

const LIGHTS_ON = taskWith({
  name: 'Lights on',
  triggerTime: '07:30',
  repeat: [1, 3, 5, 0],
  action: { ...LAMP, actionType: 'property', propertyId: 'light_on', value: true, typeName: 'Turn on light' },
})
const FEED_WHEN_WARM = taskWith({
  name: 'Feed when warm',
  triggerType: 'condition',
  condition: { ...SENSOR, param: 'temp', paramName: 'Temperature', operator: 'gt', value: '28' },
  action: {
    ...FEEDER,
    actionType: 'function',
    functionId: 'execute_feeding',
    functionInputs: { times: '2', speed: '' },
    typeName: 'Feed',
  },
})

const FED_WHEN_WARM =
  '{"id":"88","name":"Morning","terms":[{"column":"temp","termType":"gt","value":"28","type":"and","options":[],"terms":[]}],' +
  '"parallel":false,"branches":[{"when":[{"type":"and","termType":"gt","options":[],"terms":[{"column":"temp","value":' +
  '{"source":"manual","value":"28"},"type":"and","termType":"gt","options":[],"terms":[]}]}],"shakeLimit":{"enabled":false,' +
  '"time":1,"threshold":1,"continuous":false,"alarmFirst":false,"outputFirst":false,"rolling":false},"then":[{"parallel":true,' +
  '"actions":[{"executor":"device","device":{"source":"fixed","upperKey":"","selector":"fixed","selectorValues":' +
  '[{"value":"503","name":"Feeder"}],"productId":"P3","message":{"messageType":"INVOKE_FUNCTION","functionId":' +
  '"execute_feeding","inputs":[{"name":"times","value":{"source":"fixed","upperKey":1,"value":2}}]}},"terms":null,' +
  '"configuration":null,"options":{"selector":"fixed","triggerName":"Feed when warm","productName":"Feeder","name":["Feeder"],' +
  '"propertiesName":"Feed","propertiesValue":0,"otherColumns":[],"columnMap":{},"type":"设置","columns":[]}}]}],' +
  '"executeAnyway":true,"branchName":"条件"}],"options":{"trigger":{"name":"Sensor","extraName":"","onlyName":false,' +
  '"type":"属性上报","typeIcon":"icon-file-upload-outline","productName":"","selectorIcon":"icon-shebei1","action":""},' +
  '"when":[{"terms":[{"terms":[["Temperature","gt",{"0":"28"},"and"]]}],"branchName":"条件","executeAnyway":true,' +
  '"groupIndex":1}]},"description":"场景动作由智能宠物平台自动创建:Feed when warm","trigger":{"type":"device","typeName":' +
  '"设备触发","device":{"productId":"P2","selector":"fixed","selectorValues":[{"value":"502","name":"Sensor"}],"source":' +
  '"fixed","operation":{"operator":"reportProperty"}},"timer":null,"configuration":null},"triggerType":"condition"}'

test('a rule is stored exactly so', () => {
  expect(JSON.stringify(write(FEED_WHEN_WARM, withoutModel))).toBe(FED_WHEN_WARM)
  const timed = write(LIGHTS_ON, withoutModel)
  expect(timed).toMatchObject({ terms: null, branches: [{ when: [] }], triggerType: 'time' })
  expect(timed.options).toEqual({ trigger: { time: '07:30', cron: '0 30 07 ? * 1,3,5,7', type: '定时触发' } })
  expect(JSON.stringify(timed.trigger)).toBe(
    '{"type":"timer","typeName":"定时触发","device":null,"timer":{"trigger":"cron","scheduleTags":null,' +
      '"cron":"0 30 07 ? * 1,3,5,7","when":null,"mod":null,"period":null,"periods":null,"once":null,"multi":null},' +
      '"configuration":null}',
  )
  expect(JSON.stringify(timed.branches![0].then![0].actions![0].device!.message)).toBe(
    '{"messageType":"WRITE_PROPERTY","properties":{"light_on":{"value":true,"source":"fixed"}},"inputs":[]}',
  )
})

/** Every kind of trigger and action that the app writes. */
const OWN: Record<string, SceneTaskRecord> = {
  'a timer that switches': LIGHTS_ON,
  'a timer for every day': { ...LIGHTS_ON, repeat: [] },
  'a reading that calls a function': FEED_WHEN_WARM,
  'a reading within bounds': taskWith({
    ...FEED_WHEN_WARM,
    condition: { ...FEED_WHEN_WARM.condition, operator: 'between', minValue: '20', maxValue: '30' },
  }),
  'a switch that is off': taskWith({
    ...FEED_WHEN_WARM,
    condition: { ...FEED_WHEN_WARM.condition, param: 'light_on', paramName: 'light_on', operator: 'eq_false' },
  }),
  'a number equal to 1': taskWith({
    ...FEED_WHEN_WARM,
    condition: { ...FEED_WHEN_WARM.condition, operator: 'eq', value: 1 },
  }),
  'a device that goes offline': taskWith({
    ...FEED_WHEN_WARM,
    condition: { ...SENSOR, triggerMode: 'offline' },
  }),
  'a device that comes online warm': taskWith({
    ...FEED_WHEN_WARM,
    condition: { ...FEED_WHEN_WARM.condition, triggerMode: 'online' },
  }),
  'a brightness in the device’s own range': taskWith({
    ...LIGHTS_ON,
    triggerType: 'condition',
    condition: { ...LAMP, param: 'dim_brightness', paramName: 'dim_brightness', operator: 'gt', value: 20 },
    action: { ...LAMP, actionType: 'property', propertyId: 'dim_brightness', value: 50, typeName: '' },
  }),
}

const branch = write(LIGHTS_ON).branches![0]
const order = (messages: object, options?: object) => ({
  device: { selectorValues: [{ value: 501, name: 'Lamp' }], productId: 'P1', message: messages },
  ...(options && { options }),
})
const ON = { messageType: 'WRITE_PROPERTY', properties: { light_on: true } }
const RING = { messageType: 'READ_PROPERTY', properties: ['light_on'] }
const warm = { column: 'properties.temp.last', termType: 'gt', value: { value: 28 } }

/** Rules that other apps wrote, and how this one reads them. */
const FOREIGN: [what: string, rule: object, read: Parts][] = [
  [
    'a time with weekdays beside it, and two actions in a row',
    {
      trigger: { type: 'timer', timer: { once: { time: '07:30:00' }, when: [1, 7] } },
      branches: [
        {
          then: [
            { parallel: false, actions: [] },
            { parallel: false, actions: [order(ON), order(RING)] },
          ],
        },
      ],
    },
    { triggerType: 'time', triggerTime: '07:30', repeat: [1, 0], action: { device: '501', value: true } },
  ],
  [
    'terms inside the trigger, values wrapped, the action beside the branches',
    {
      trigger: { type: 'device', device: { productId: 'P2', operation: {} }, terms: [warm] },
      options: { trigger: { selectorValues: [{ value: '502', name: 'Sensor' }] } },
      branches: [],
      actions: [order({ messageType: 'INVOKE_FUNCTION', functionId: 'feed', inputs: [{ name: 'times', value: 2 }] })],
    },
    {
      triggerType: 'condition',
      condition: { ...SENSOR, param: 'temp', operator: 'gt', value: 28, triggerMode: 'reportProperty' },
      action: { functionId: 'feed', functionInputs: { times: 2 } },
    },
  ],
  [
    'a template’s places for devices, and a switch compared with 1',
    {
      trigger: {
        type: 'device',
        device: { productId: 'P1', selectorValues: [{ value: '{deviceId}', name: '{deviceName}' }] },
      },
      terms: [{ column: 'light_on', termType: 'eq', value: 1 }],
      branches: [branch],
    },
    { condition: { device: '{deviceId}', deviceName: '{deviceName}', operator: 'eq_true', value: true } },
  ],
  [
    'a choice compared with 1',
    {
      trigger: { type: 'device', device: { productId: 'P1', selectorValues: [] } },
      terms: [{ column: 'gear', termType: 'eq', value: 1 }],
    },
    { condition: { operator: 'eq', value: 1 } },
  ],
  [
    'a trigger that only other apps know',
    { trigger: { type: 'manual' }, branches: [branch] },
    { triggerType: 'manual' },
  ],
]

describe('stored, read and stored again', () => {
  test.each(Object.entries(OWN))('%s is the same, also when it is put together anew', (_, task) => {
    const rule = write(task)
    const text = JSON.stringify(rule)
    for (const modelOf of [withModel, withoutModel]) {
      expect(JSON.stringify(write({ ...read(text, modelOf), name: task.name }, modelOf))).toBe(text)
    }
    expect(JSON.stringify(write({ ...read(text), name: task.name, stored: undefined }))).toBe(text)
  })

  test.each(FOREIGN)('%s', (_, rule, expected) => {
    const task = read(rule)
    expect(task).toMatchObject(expected)
    expect(write(task)).toMatchObject(rule)
    expect(write(task, withoutModel)).toMatchObject(rule)
  })
})

test('a change of one half leaves the other as it was stored', () => {
  const [, rule] = FOREIGN[0] as [string, SceneRule, Parts]
  const later = write({ ...read(rule), triggerTime: '09:00' })
  expect(later.trigger!.timer).toMatchObject({ cron: '0 00 09 ? * 1,7', once: null })
  expect(later.branches![0].then).toMatchObject(rule.branches![0].then!)

  const task = read(rule)
  const off = write({ ...task, action: { ...task.action, value: false } })
  expect(off.trigger).toEqual(rule.trigger)
  const [changed, untouched] = off.branches![0].then![1].actions!
  expect(changed.device!.message!.properties).toEqual({ light_on: { value: false, source: 'fixed' } })
  expect(untouched).toEqual(order(RING))
})

test('the device chosen for a template carries out all of its orders', () => {
  const open = { selectorValues: [{ value: '{deviceId}', name: '{deviceName}' }], productId: 'P1' }
  const orders = [true, false].map((value) => ({
    device: { ...open, message: { messageType: 'WRITE_PROPERTY', properties: { light_on: value } } },
  }))
  const task = read({
    trigger: { type: 'timer', timer: {} },
    branches: [{ then: [{ parallel: true, actions: orders }] }],
  })
  const { actions } = write({ ...task, action: { ...task.action, ...LAMP } }).branches![0].then![0]
  expect(actions!.map(({ device }) => device!.selectorValues![0].value)).toEqual(['501', '501'])
})

test('brightness is written in the device’s range and read in percent', () => {
  const rule = write(OWN['a brightness in the device’s own range'])
  expect(rule.branches![0].then![0].actions![0].device!.message!.properties).toMatchObject({
    dim_brightness: { value: 128 },
  })
  expect(rule.terms).toMatchObject([{ column: 'dim_brightness', value: 51 }])
  expect(read(rule)).toMatchObject({ condition: { value: 20 }, action: { value: 50 } })
})

test.each([
  ['0 30 07 ? * 1,3,5,7', '07:30', [1, 3, 5, 0]],
  ['0 05 21 * * ?', '21:05', []],
  ['0 00 08 ? * 6,1', '08:00', [6, 1]],
])('%s is %s on %j', (cron, triggerTime, repeat) => {
  expect(convertTimeToCron(triggerTime, repeat)).toBe(cron)
  expect(parseCronExpression(cron)).toEqual({ triggerTime, repeat })
})

test.each([
  ['0 5 7 * * ?', '07:05', []],
  ['0 0 9 ? * 5-7', '09:00', [5, 6, 0]],
  ['5 7 * * ?', '08:00', []],
])('%s from elsewhere is %s on %j', (cron, triggerTime, repeat) => {
  expect(parseCronExpression(cron)).toEqual({ triggerTime, repeat })
})
