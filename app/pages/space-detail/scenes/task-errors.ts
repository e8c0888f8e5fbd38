import {
  findPropertyChoices,
  isPercentUnit,
  isInputRequired,
  findActionOption,
  findProperty,
  type FindThingModel,
} from '../../../data/devices/scene-options'
import {
  isEmpty,
  isPlaceholderDevice,
  type SceneTaskRecord,
  type TaskCondition,
} from '../../../data/devices/scene-task'
import type { ThingValueType } from '../../../data/devices/device'
import { getValuePickerTitle } from './task-description'

export const isNumericType = ({ type = '' }: Partial<ThingValueType> = {}) => /^(int|long|float|double)$/.test(type)

/**
 * Returns an error message for a number outside the allowed range, or "". A device would refuse such a value, and
 * nobody would notice, because the task runs by itself.
 */
function getRangeError(value: unknown, valueType: Partial<ThingValueType> = {}): string {
  const { min = -Infinity, max = Infinity, unit = '' } = valueType
  if (!isNumericType(valueType)) return ''
  const [low, high] = isPercentUnit(unit) ? [0, 100] : [min, max]
  if (Number(value) >= low && Number(value) <= high) return ''
  return Number.isFinite(low + high) ? `请输入${low}到${high}之间的数值` : '请输入正确的数值'
}

/**
 * Like `getRangeError()`, but for values that are sent to a device. Also refuses fractions if the device expects whole
 * numbers, such as half a portion of food.
 */
function getCommandValueError(value: unknown, valueType: ThingValueType): string {
  const isWhole = !/^(int|long)$/.test(valueType.type) || Number.isInteger(Number(value))
  return getRangeError(value, valueType) || (isWhole ? '' : '请输入整数')
}

/** Returns an error message if the condition of a task is incomplete or invalid, or "". */
function getConditionError(condition: TaskCondition, findModel: FindThingModel): string {
  const { device, triggerMode, param, operator, value, minValue, maxValue } = condition
  if (!device) return '请选择监测设备'
  if (isPlaceholderDevice(condition)) return '请为任务选择设备'
  // The condition "device goes online" or "offline" needs no parameter.
  if (!param) return triggerMode === 'reportProperty' ? '请选择监测参数' : ''
  if (!operator) return '请选择触发条件'
  if (operator === 'between') {
    const isRange = !isEmpty(minValue) && !isEmpty(maxValue) && Number(minValue) <= Number(maxValue)
    return isRange ? '' : '请输入范围值'
  }
  if (operator === 'eq_true' || operator === 'eq_false') return ''
  const property = findProperty(findModel(condition.productId), param)
  if (isEmpty(value)) return property && findPropertyChoices(property) ? '请选择值' : '请输入阈值'
  const { type, unit } = property?.valueType ?? {}
  // A percentage must be between 0 and 100. Other thresholds have no limits, not even those of the property itself, so
  // `min` and `max` aren't passed.
  return getRangeError(value, { type, unit })
}

/** Returns an error message for the user if a task is incomplete or invalid and can't be saved, or "". */
export function getTaskError(
  { name, triggerType, condition, action }: SceneTaskRecord,
  findModel: FindThingModel,
): string {
  const conditionError = triggerType === 'condition' && getConditionError(condition, findModel)
  if (conditionError) return conditionError
  if (!action.device) return '请为任务选择控制设备'
  if (isPlaceholderDevice(action)) return '请为任务选择设备'
  if (!action.actionType) return '请选择操作类型'

  const option = findActionOption(action, findModel(action.productId))
  const requiredInput = option?.requiredInput ?? 'nothing'
  if (requiredInput !== 'nothing' && requiredInput !== 'inputs' && isEmpty(action.value)) {
    return (
      { colour: '请选择颜色', value: '请输入设置值', choice: '', favourite: '' }[requiredInput] ||
      `请${getValuePickerTitle(option!)}`
    )
  }
  const valueError = requiredInput === 'value' && getCommandValueError(action.value, option!.property!.valueType)
  if (valueError) return valueError
  if (!name.trim()) return '请输入任务名称'
  const inputs = option?.thingFunction?.inputs ?? []
  const missingInput = inputs
    .filter((input) => isInputRequired(input) && isEmpty(action.functionInputs[input.id]))
    .at(-1)
  if (missingInput) return `请输入${missingInput.name}`
  for (const { id, name: inputName, valueType } of inputs) {
    const inputValue = action.functionInputs[id]
    const inputError = !isEmpty(inputValue) && getCommandValueError(inputValue, valueType)
    if (inputError) return `${inputName}：${inputError}`
  }
  return ''
}
