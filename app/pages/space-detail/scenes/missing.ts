import {
  findPropertyChoices,
  isPercentUnit,
  isInputRequired,
  findActionOption,
  findProperty,
  type ActionOption,
  type FindThingModel,
} from '../../../data/devices/scene-options'
import {
  isEmpty,
  isPlaceholderDevice,
  type SceneTaskRecord,
  type TaskCondition,
} from '../../../data/devices/scene-task'
import type { ThingValueType } from '../../../data/devices/device'

/** What a row says that asks for a choice. */
export function choiceLabel({ requiredInput: asks, property }: ActionOption): string {
  if (asks === 'favourite') return '选择收藏颜色'
  if (property?.id.includes('effect')) return '选择灯效'
  return '选择挡位'
}

export const isNumeric = ({ type = '' }: Partial<ThingValueType> = {}) => /^(int|long|float|double)$/.test(type)

/** Devices refuse what is out of their range, and nobody would look when the scene's time comes. */
function troubleWith(value: unknown, valueType: Partial<ThingValueType> = {}): string {
  const { min = -Infinity, max = Infinity, unit = '' } = valueType
  if (!isNumeric(valueType)) return ''
  const [low, high] = isPercentUnit(unit) ? [0, 100] : [min, max]
  if (Number(value) >= low && Number(value) <= high) return ''
  return Number.isFinite(low + high) ? `请输入${low}到${high}之间的数值` : '请输入正确的数值'
}

/** Of a device that counts in whole steps nobody knows what it makes of half a portion. */
function troubleWithOrder(value: unknown, valueType: ThingValueType): string {
  const isWhole = !/^(int|long)$/.test(valueType.type) || Number.isInteger(Number(value))
  return troubleWith(value, valueType) || (isWhole ? '' : '请输入整数')
}

function missingCondition(condition: TaskCondition, modelOf: FindThingModel): string {
  const { device, triggerMode, param, operator, value, minValue, maxValue } = condition
  if (!device) return '请选择监测设备'
  if (isPlaceholderDevice(condition)) return '请为任务选择设备'
  // That a device comes or goes is enough of a reason.
  if (!param) return triggerMode === 'reportProperty' ? '请选择监测参数' : ''
  if (!operator) return '请选择触发条件'
  if (operator === 'between') {
    const isRange = !isEmpty(minValue) && !isEmpty(maxValue) && Number(minValue) <= Number(maxValue)
    return isRange ? '' : '请输入范围值'
  }
  if (operator === 'eq_true' || operator === 'eq_false') return ''
  const property = findProperty(modelOf(condition.productId), param)
  if (isEmpty(value)) return property && findPropertyChoices(property) ? '请选择值' : '请输入阈值'
  const { type, unit } = property?.valueType ?? {}
  // A limit beyond the device's range can still make sense, but none beyond 100 %.
  return troubleWith(value, { type, unit })
}

/** What keeps a task from being saved, in the words for the user; empty when it is complete. */
export function whatIsMissing(
  { name, triggerType, condition, action }: SceneTaskRecord,
  modelOf: FindThingModel,
): string {
  const missing = triggerType === 'condition' && missingCondition(condition, modelOf)
  if (missing) return missing
  if (!action.device) return '请为任务选择控制设备'
  if (isPlaceholderDevice(action)) return '请为任务选择设备'
  if (!action.actionType) return '请选择操作类型'

  const option = findActionOption(action, modelOf(action.productId))
  const asks = option?.requiredInput ?? 'nothing'
  if (asks !== 'nothing' && asks !== 'inputs' && isEmpty(action.value)) {
    return (
      { colour: '请选择颜色', value: '请输入设置值', choice: '', favourite: '' }[asks] || `请${choiceLabel(option!)}`
    )
  }
  const trouble = asks === 'value' && troubleWithOrder(action.value, option!.property!.valueType)
  if (trouble) return trouble
  if (!name.trim()) return '请输入任务名称'
  const inputs = option?.thingFunction?.inputs ?? []
  const absent = inputs.filter((one) => isInputRequired(one) && isEmpty(action.functionInputs[one.id])).at(-1)
  if (absent) return `请输入${absent.name}`
  for (const { id, name: input, valueType } of inputs) {
    const given = action.functionInputs[id]
    const reason = !isEmpty(given) && troubleWithOrder(given, valueType)
    if (reason) return `${input}：${reason}`
  }
  return ''
}
