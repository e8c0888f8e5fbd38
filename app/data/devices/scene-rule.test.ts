import { describe, expect, test } from 'vitest'
import type { ThingProperty } from './device'
import type { FindThingModel } from './scene-options'
import {
  convertConfigToTask,
  convertTaskToSceneRule,
  convertTimeToCron,
  parseCronExpression,
  type SceneRule,
} from './scene-rule'
import { createEmptyTask, type SceneTaskRecord, type TaskAction, type TaskCondition } from './scene-task'
import type { ThingModel } from './thing-model'

const property = (id: string, type: string, more: object = {}): ThingProperty => ({
  id,
  name: id,
  valueType: { type, ...more },
})
const MODEL: ThingModel = {
  properties: [
    property('light_on', 'boolean'),
    property('dim_brightness', 'int', { unit: 'percent', min: 0, max: 255 }),
    property('gear', 'enum', { elements: [{ value: 1, text: '1档' }] }),
  ],
  functions: [],
  events: [],
}
const withModel: FindThingModel = () => MODEL
const withoutModel: FindThingModel = () => null
const SCENE = { id: 88, name: 'Morning' }
const LAMP = { device: '501', deviceName: 'Tank light', productId: 'P1' }
const SENSOR = { device: '502', deviceName: 'Sensor', productId: 'P2' }
const FEEDER = { device: '503', deviceName: 'Feeder', productId: 'P3' }

type PartialTask = Partial<Omit<SceneTaskRecord, 'condition' | 'action'>> & {
  condition?: Partial<TaskCondition>
  action?: Partial<TaskAction>
}
function taskWith({ condition, action, ...rest }: PartialTask): SceneTaskRecord {
  const task = createEmptyTask()
  return { ...task, ...rest, condition: { ...task.condition, ...condition }, action: { ...task.action, ...action } }
}
const toTask = (config: unknown, modelOf = withModel) =>
  convertConfigToTask(config, { id: 7, name: 'Lights on' }, modelOf)
const toRule = (task: SceneTaskRecord, modelOf = withModel) => convertTaskToSceneRule(task, SCENE, modelOf)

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

const EXPECTED_RULE_JSON =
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

test('converts tasks to exactly these rules', () => {
  expect(JSON.stringify(toRule(FEED_WHEN_WARM, withoutModel))).toBe(EXPECTED_RULE_JSON)
  const timerRule = toRule(LIGHTS_ON, withoutModel)
  expect(timerRule).toMatchObject({ terms: null, branches: [{ when: [] }], triggerType: 'time' })
  expect(timerRule.options).toEqual({ trigger: { time: '07:30', cron: '0 30 07 ? * 1,3,5,7', type: '定时触发' } })
  expect(JSON.stringify(timerRule.trigger)).toBe(
    '{"type":"timer","typeName":"定时触发","device":null,"timer":{"trigger":"cron","scheduleTags":null,' +
      '"cron":"0 30 07 ? * 1,3,5,7","when":null,"mod":null,"period":null,"periods":null,"once":null,"multi":null},' +
      '"configuration":null}',
  )
  expect(JSON.stringify(timerRule.branches![0].then![0].actions![0].device!.message)).toBe(
    '{"messageType":"WRITE_PROPERTY","properties":{"light_on":{"value":true,"source":"fixed"}},"inputs":[]}',
  )
})

/** Tasks with all triggers and actions that the app can save. */
const APP_TASKS: Record<string, SceneTaskRecord> = {
  'a timer that turns on a light': LIGHTS_ON,
  'a timer for every day': { ...LIGHTS_ON, repeat: [] },
  'a high reading that calls a function': FEED_WHEN_WARM,
  'a reading between two limits': taskWith({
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
  'a device that comes online, with a condition': taskWith({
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

const branch = toRule(LIGHTS_ON).branches![0]
const createRuleAction = (messages: object, options?: object) => ({
  device: { selectorValues: [{ value: 501, name: 'Lamp' }], productId: 'P1', message: messages },
  ...(options && { options }),
})
const TURN_ON_MESSAGE = { messageType: 'WRITE_PROPERTY', properties: { light_on: true } }
const READ_MESSAGE = { messageType: 'READ_PROPERTY', properties: ['light_on'] }
const warmTerm = { column: 'properties.temp.last', termType: 'gt', value: { value: 28 } }

/** Rules that other apps have created, and the tasks that this app reads from them. */
const RULES_OF_OTHER_APPS: [what: string, rule: object, read: PartialTask][] = [
  [
    'a time with separate weekdays, and two actions one after the other',
    {
      trigger: { type: 'timer', timer: { once: { time: '07:30:00' }, when: [1, 7] } },
      branches: [
        {
          then: [
            { parallel: false, actions: [] },
            { parallel: false, actions: [createRuleAction(TURN_ON_MESSAGE), createRuleAction(READ_MESSAGE)] },
          ],
        },
      ],
    },
    { triggerType: 'time', triggerTime: '07:30', repeat: [1, 0], action: { device: '501', value: true } },
  ],
  [
    'a condition in the trigger, wrapped values, and an action outside the branches',
    {
      trigger: { type: 'device', device: { productId: 'P2', operation: {} }, terms: [warmTerm] },
      options: { trigger: { selectorValues: [{ value: '502', name: 'Sensor' }] } },
      branches: [],
      actions: [
        createRuleAction({ messageType: 'INVOKE_FUNCTION', functionId: 'feed', inputs: [{ name: 'times', value: 2 }] }),
      ],
    },
    {
      triggerType: 'condition',
      condition: { ...SENSOR, param: 'temp', operator: 'gt', value: 28, triggerMode: 'reportProperty' },
      action: { functionId: 'feed', functionInputs: { times: 2 } },
    },
  ],
  [
    'placeholders of a template, and a switch compared with 1',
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
    'a list of options compared with 1',
    {
      trigger: { type: 'device', device: { productId: 'P1', selectorValues: [] } },
      terms: [{ column: 'gear', termType: 'eq', value: 1 }],
    },
    { condition: { operator: 'eq', value: 1 } },
  ],
  [
    'a trigger that this app does not support',
    { trigger: { type: 'manual' }, branches: [branch] },
    { triggerType: 'manual' },
  ],
]

describe('converting a rule to a task and back', () => {
  test.each(Object.entries(APP_TASKS))(
    'keeps the rule unchanged for %s, even if the stored rule is missing',
    (_, task) => {
      const rule = toRule(task)
      const text = JSON.stringify(rule)
      for (const modelOf of [withModel, withoutModel]) {
        expect(JSON.stringify(toRule({ ...toTask(text, modelOf), name: task.name }, modelOf))).toBe(text)
      }
      expect(JSON.stringify(toRule({ ...toTask(text), name: task.name, stored: undefined }))).toBe(text)
    },
  )

  test.each(RULES_OF_OTHER_APPS)('keeps the rule unchanged for %s', (_, rule, expected) => {
    const task = toTask(rule)
    expect(task).toMatchObject(expected)
    expect(toRule(task)).toMatchObject(rule)
    expect(toRule(task, withoutModel)).toMatchObject(rule)
  })
})

test('keeps the stored action if only the trigger changes, and the stored trigger if only the action changes', () => {
  const [, rule] = RULES_OF_OTHER_APPS[0] as [string, SceneRule, PartialTask]
  const changedRule = toRule({ ...toTask(rule), triggerTime: '09:00' })
  expect(changedRule.trigger!.timer).toMatchObject({ cron: '0 00 09 ? * 1,7', once: null })
  expect(changedRule.branches![0].then).toMatchObject(rule.branches![0].then!)

  const task = toTask(rule)
  const turnedOffRule = toRule({ ...task, action: { ...task.action, value: false } })
  expect(turnedOffRule.trigger).toEqual(rule.trigger)
  const [changedAction, unchangedAction] = turnedOffRule.branches![0].then![1].actions!
  expect(changedAction.device!.message!.properties).toEqual({ light_on: { value: false, source: 'fixed' } })
  expect(unchangedAction).toEqual(createRuleAction(READ_MESSAGE))
})

test('uses the chosen device for all actions of a template', () => {
  const placeholder = { selectorValues: [{ value: '{deviceId}', name: '{deviceName}' }], productId: 'P1' }
  const ruleActions = [true, false].map((value) => ({
    device: { ...placeholder, message: { messageType: 'WRITE_PROPERTY', properties: { light_on: value } } },
  }))
  const task = toTask({
    trigger: { type: 'timer', timer: {} },
    branches: [{ then: [{ parallel: true, actions: ruleActions }] }],
  })
  const { actions } = toRule({ ...task, action: { ...task.action, ...LAMP } }).branches![0].then![0]
  expect(actions!.map(({ device }) => device!.selectorValues![0].value)).toEqual(['501', '501'])
})

test('saves brightness in the range of the device and reads it in percent', () => {
  const rule = toRule(APP_TASKS['a brightness in the device’s own range'])
  expect(rule.branches![0].then![0].actions![0].device!.message!.properties).toMatchObject({
    dim_brightness: { value: 128 },
  })
  expect(rule.terms).toMatchObject([{ column: 'dim_brightness', value: 51 }])
  expect(toTask(rule)).toMatchObject({ condition: { value: 20 }, action: { value: 50 } })
})

test.each([
  ['0 30 07 ? * 1,3,5,7', '07:30', [1, 3, 5, 0]],
  ['0 05 21 * * ?', '21:05', []],
  ['0 00 08 ? * 6,1', '08:00', [6, 1]],
])('converts the cron expression %s to the time %s on the days %j, and back', (cron, triggerTime, repeat) => {
  expect(convertTimeToCron(triggerTime, repeat)).toBe(cron)
  expect(parseCronExpression(cron)).toEqual({ triggerTime, repeat })
})

test.each([
  ['0 5 7 * * ?', '07:05', []],
  ['0 0 9 ? * 5-7', '09:00', [5, 6, 0]],
  ['5 7 * * ?', '08:00', []],
])('parses the cron expression %s of another app as the time %s on the days %j', (cron, triggerTime, repeat) => {
  expect(parseCronExpression(cron)).toEqual({ triggerTime, repeat })
})
