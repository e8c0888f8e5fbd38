import { expect, test } from 'vitest'
import type { DeviceRecord, ThingProperty } from '../../../data/devices/device'
import { createEmptyTask, type SceneTaskRecord } from '../../../data/devices/scene-task'
import type { ThingModel } from '../../../data/devices/thing-model'
import { getTaskError } from './task-errors'
import { getTaskDesc, formatRepeatDays } from './task-description'

const createProperty = (id: string, name: string, valueType: ThingProperty['valueType']): ThingProperty => ({
  id,
  name,
  valueType,
})
const MODEL: ThingModel = {
  properties: [
    createProperty('temp', '水温', { type: 'float', unit: 'celsiusDegrees' }),
    createProperty('light_on', '照明', { type: 'boolean' }),
    createProperty('speed', '转速', { type: 'int', min: 0, max: 3 }),
    createProperty('mode', '模式', { type: 'enum', elements: [{ value: 0, text: '强' }] }),
  ],
  functions: [
    {
      id: 'feed',
      name: '喂食',
      inputs: [
        { id: 'times', name: '份数', valueType: { type: 'int', min: 0, max: 10 } },
        { id: 'note', name: '备注', valueType: { type: 'string' }, expands: { required: false } },
      ],
    },
  ],
  events: [],
}
const findModel = () => MODEL
const TANK = { device: '1', deviceName: '主缸', productId: 'p' }
const DEVICES = [{ id: '1', name: '主缸管家' }] as DeviceRecord[]

function taskWith(
  changes: Partial<SceneTaskRecord>,
  condition: Partial<SceneTaskRecord['condition']> = {},
  action: Partial<SceneTaskRecord['action']> = {},
): SceneTaskRecord {
  const task = createEmptyTask('07:30')
  const lightOn = { ...TANK, actionType: 'property', propertyId: 'light_on', value: true } as const
  return {
    ...task,
    name: '任务',
    ...changes,
    condition: { ...task.condition, ...TANK, param: 'temp', operator: 'gt', value: '28', ...condition },
    action: { ...task.action, ...lightOn, ...action },
  }
}
const CONDITION = { triggerType: 'condition' } as const

test.each<[SceneTaskRecord, string]>([
  [taskWith({}), '每天 07:30 · 触发主缸管家 开启照明'],
  [taskWith({ repeat: [3, 1, 0] }), '周日、周一、周三 07:30 · 触发主缸管家 开启照明'],
  [taskWith(CONDITION), '当主缸管家水温大于28℃时，让主缸管家开启照明'],
  [
    taskWith(CONDITION, { operator: 'between', minValue: '20', maxValue: '30' }),
    '当主缸管家水温处于20-30℃时，让主缸管家开启照明',
  ],
  [taskWith(CONDITION, { param: 'light_on', operator: 'eq_false' }), '当主缸管家照明关闭时，让主缸管家开启照明'],
  [taskWith(CONDITION, { param: 'mode', operator: 'eq', value: 0 }), '当主缸管家模式为强时，让主缸管家开启照明'],
  [taskWith(CONDITION, { param: '', triggerMode: 'offline' }), '当主缸管家离线时，让主缸管家开启照明'],
  [taskWith({}, {}, { device: '2', deviceName: '旧灯' }), '每天 07:30 · 触发旧灯（已移除） 开启照明'],
  [taskWith({}, {}, { device: '{deviceId}' }), '每天 07:30 · 触发待选设备 开启照明'],
  [taskWith({ triggerType: 'manual' }), '未配置'],
])('describes a task: %#', (task, description) => expect(getTaskDesc(task, DEVICES, findModel)).toBe(description))

test.each([
  [[], '每天'],
  [[1, 2, 3, 4, 5, 6, 0], '每天'],
  [[6, 1], '周六、周一'],
])('formats the days %j as %s', (repeat, text) => expect(formatRepeatDays(repeat)).toBe(text))

test.each<[SceneTaskRecord, string]>([
  [taskWith({}), ''],
  [taskWith(CONDITION, { device: '' }), '请选择监测设备'],
  [taskWith(CONDITION, { deviceName: '{deviceName}' }), '请为任务选择设备'],
  [taskWith(CONDITION, { param: '' }), '请选择监测参数'],
  [taskWith(CONDITION, { param: '', triggerMode: 'online' }), ''],
  [taskWith(CONDITION, { operator: '' }), '请选择触发条件'],
  [taskWith(CONDITION, { operator: 'between', minValue: 0, maxValue: '' }), '请输入范围值'],
  [taskWith(CONDITION, { value: '' }), '请输入阈值'],
  [taskWith(CONDITION, { value: 0 }), ''],
  [taskWith(CONDITION, { param: 'mode', operator: 'eq', value: '' }), '请选择值'],
  [taskWith({}, {}, { device: '' }), '请为任务选择控制设备'],
  [taskWith({}, {}, { actionType: '' }), '请选择操作类型'],
  [taskWith({}, {}, { value: false }), ''],
  [taskWith({}, {}, { propertyId: 'speed', value: '' }), '请输入设置值'],
  [taskWith({}, {}, { propertyId: 'speed', value: '9' }), '请输入0到3之间的数值'],
  [taskWith({}, {}, { propertyId: 'mode', value: '' }), '请选择挡位'],
  [taskWith({}, {}, { propertyId: 'mode', value: 0 }), ''],
  [taskWith({ name: '  ' }), '请输入任务名称'],
  [taskWith({}, {}, { actionType: 'function', functionId: 'feed' }), '请输入份数'],
  [taskWith({}, {}, { actionType: 'function', functionId: 'feed', functionInputs: { times: 0 } }), ''],
  [
    taskWith({}, {}, { actionType: 'function', functionId: 'feed', functionInputs: { times: '11' } }),
    '份数：请输入0到10之间的数值',
  ],
  [
    taskWith({}, {}, { actionType: 'function', functionId: 'feed', functionInputs: { times: '1.5' } }),
    '份数：请输入整数',
  ],
])('finds the error in an incomplete task: %#', (task, message) => expect(getTaskError(task, findModel)).toBe(message))
