import type { DeviceRecord } from '../../../data/devices/device'
import {
  findPropertyChoices,
  formatActionLabel,
  findProperty,
  getPropertyUnit,
  type ActionOption,
  type FindThingModel,
} from '../../../data/devices/scene-options'
import {
  isPlaceholderDevice,
  type SceneTaskRecord,
  type TaskCondition,
  type TaskDevice,
} from '../../../data/devices/scene-task'

const DAYS = '日一二三四五六'
const OPERATORS = { gt: '大于', gte: '大于等于', lt: '小于', lte: '小于等于', eq: '等于', between: '处于' }

/** Formats weekdays (0 is Sunday) as "周一、周三", in the given order. No days or all seven mean "每天" (every day). */
export const formatRepeatDays = (repeat: readonly number[]): string =>
  repeat.length % 7 ? repeat.map((day) => `周${DAYS[day]}`).join('、') : '每天'

/**
 * Returns the name of the device of a task. For a removed device, the text says so. Returns "" if no device is selected
 * yet.
 */
export function formatDeviceName(taskDevice: TaskDevice, devices: readonly DeviceRecord[]): string {
  if (!taskDevice.device || isPlaceholderDevice(taskDevice)) return ''
  const device = devices.find((knownDevice) => String(knownDevice.id) === taskDevice.device)
  if (device) return device.name || device.productName
  return taskDevice.deviceName ? `${taskDevice.deviceName}（已移除）` : '空间暂无设备'
}

/** Returns the title of the list in which the user selects a value for an action. */
export function getValuePickerTitle({ requiredInput, property }: ActionOption): string {
  if (requiredInput === 'favourite') return '选择收藏颜色'
  if (property?.id.includes('effect')) return '选择灯效'
  return '选择挡位'
}

/** Describes the condition of a task, such as "水温大于28℃". */
function formatCondition(condition: TaskCondition, findModel: FindThingModel): string {
  const { triggerMode, param, paramName, operator, value, minValue, maxValue } = condition
  const statusChange = { reportProperty: '', online: '上线', offline: '离线' }[triggerMode]
  if (!param) return statusChange
  const property = findProperty(findModel(condition.productId), param)
  const name = property?.name || paramName || param
  const unit = getPropertyUnit(property).replace('°C', '℃')
  const formatPropertyCondition = () => {
    if (operator === 'eq_true') return `${name}开启`
    if (operator === 'eq_false') return `${name}关闭`
    if (operator === 'between') return `${name}处于${minValue}-${maxValue}${unit}`
    const choice = property && findPropertyChoices(property)?.find((option) => String(option.value) === String(value))
    if (choice) return `${name}为${choice.name}`
    return `${name}${operator ? OPERATORS[operator] : ''}${value}${unit}`
  }
  return statusChange ? `${statusChange}且${formatPropertyCondition()}` : formatPropertyCondition()
}

/**
 * Describes a task in one sentence, such as "每天 12:00 · 触发主缸管家 设置亮度为40" or
 * "当主缸管家水温大于28℃时，让主缸管家开启风扇".
 */
export function getTaskDesc(
  task: SceneTaskRecord,
  devices: readonly DeviceRecord[],
  findModel: FindThingModel,
): string {
  const { triggerType, triggerTime, repeat, condition, action } = task
  const getDeviceName = (taskDevice: TaskDevice) =>
    formatDeviceName(taskDevice, devices) || (taskDevice.device && '待选设备')
  const controlledDevice = getDeviceName(action)
  // The name of an action comes from the thing model. If that isn't loaded, use a general text.
  const actionLabel = formatActionLabel(action, findModel(action.productId)) || (action.actionType && '执行操作')
  if (triggerType === 'time') {
    const days = formatRepeatDays([...repeat].sort())
    return `${days} ${triggerTime} · 触发${actionLabel ? `${controlledDevice || '指定设备'} ${actionLabel}` : '未设置操作'}`
  }
  if (triggerType !== 'condition') return '未配置'
  const reason = getDeviceName(condition) + formatCondition(condition, findModel)
  return `当${reason}时，${controlledDevice ? `让${controlledDevice}${actionLabel || '执行操作'}` : '无操作'}`
}
