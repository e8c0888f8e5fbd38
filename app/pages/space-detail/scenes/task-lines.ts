import type { DeviceRecord } from '../../../data/devices/device'
import {
  findPropertyChoices,
  formatActionLabel,
  findProperty,
  getPropertyUnit,
  type FindThingModel,
} from '../../../data/devices/scene-options'
import {
  isPlaceholderDevice,
  type SceneTaskRecord,
  type TaskCondition,
  type TaskDevice,
} from '../../../data/devices/scene-task'

/** What a task does, told in a sentence. */

const DAYS = '日一二三四五六'
const OPERATORS = { gt: '大于', gte: '大于等于', lt: '小于', lte: '小于等于', eq: '等于', between: '处于' }

/** In the order in which the days are given. */
export const repeatText = (repeat: readonly number[]): string =>
  repeat.length % 7 ? repeat.map((day) => `周${DAYS[day]}`).join('、') : '每天'

/** What the user knows a device by, or why there is none; empty while it is still to be chosen. */
export function nameOfDevice(side: TaskDevice, devices: readonly DeviceRecord[]): string {
  if (!side.device || isPlaceholderDevice(side)) return ''
  const known = devices.find((one) => String(one.id) === side.device)
  if (known) return known.name || known.productName
  return side.deviceName ? `${side.deviceName}（已移除）` : '空间暂无设备'
}

function conditionText(condition: TaskCondition, modelOf: FindThingModel): string {
  const { triggerMode, param, paramName, operator, value, minValue, maxValue } = condition
  const happens = { reportProperty: '', online: '上线', offline: '离线' }[triggerMode]
  if (!param) return happens
  const property = findProperty(modelOf(condition.productId), param)
  const name = property?.name || paramName || param
  const unit = getPropertyUnit(property).replace('°C', '℃')
  const comparison = () => {
    if (operator === 'eq_true') return `${name}开启`
    if (operator === 'eq_false') return `${name}关闭`
    if (operator === 'between') return `${name}处于${minValue}-${maxValue}${unit}`
    const choice = property && findPropertyChoices(property)?.find((one) => String(one.value) === String(value))
    if (choice) return `${name}为${choice.name}`
    return `${name}${operator ? OPERATORS[operator] : ''}${value}${unit}`
  }
  return happens ? `${happens}且${comparison()}` : comparison()
}

/** "每天 12:00 · 触发主缸管家 设置亮度为40", or "当主缸管家水温大于28℃时，让主缸管家开启风扇". */
export function getTaskDesc(task: SceneTaskRecord, devices: readonly DeviceRecord[], modelOf: FindThingModel): string {
  const { triggerType, triggerTime, repeat, condition, action } = task
  const nameOf = (side: TaskDevice) => nameOfDevice(side, devices) || (side.device && '待选设备')
  const controlled = nameOf(action)
  // Without its product's model nobody knows what an action is called.
  const label = formatActionLabel(action, modelOf(action.productId)) || (action.actionType && '执行操作')
  if (triggerType === 'time') {
    const days = repeatText([...repeat].sort())
    return `${days} ${triggerTime} · 触发${label ? `${controlled || '指定设备'} ${label}` : '未设置操作'}`
  }
  if (triggerType !== 'condition') return '未配置'
  const reason = nameOf(condition) + conditionText(condition, modelOf)
  return `当${reason}时，${controlled ? `让${controlled}${label || '执行操作'}` : '无操作'}`
}
