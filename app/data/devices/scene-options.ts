import mapping from '../../../art/data/product-property-mapping.json'
import { numberToHex } from '../general/colours'
import type { FunctionInput, ThingFunction, ThingProperty } from './device'
import { isEmpty, type TaskAction, type TaskCondition } from './scene-task'
import type { ThingModel } from './thing-model'

/**
 * Reads from the thing model of a device which actions and conditions scenes can use, and how to show them to users.
 */

const { operators, properties, unitMapping } = mapping as {
  operators: { value: TaskCondition['operator']; name: string }[]
  properties: Record<string, { unit: string; placeholder: string }>
  unitMapping: Record<string, string>
}

/** Returns the thing model of a product, if it is loaded. */
export type FindThingModel = (productId: string) => ThingModel | null | undefined

export interface Choice {
  value: unknown
  name: string
}

/** An action that a scene can make a device do. */
export interface ActionOption {
  /** Unique among the options of a device. */
  key: string
  name: string
  category: string
  /** What the user has to enter or choose for this action. */
  requiredInput: 'nothing' | 'value' | 'colour' | 'favourite' | 'choice' | 'inputs'
  property?: ThingProperty
  /** The value to set if the user has nothing to enter or choose. */
  value?: unknown
  choices?: Choice[]
  thingFunction?: ThingFunction
}

/** A property that can be used as the condition of a task. */
interface ParamOption {
  value: string
  name: string
  choices?: Choice[]
}

// ---- Properties --------------------------------------------------------------------------------------------------

export const findProperty = (model: ThingModel | null | undefined, id: string) =>
  model?.properties.find((one) => one.id === id)

const matchesIdOrName = (pattern: RegExp, { id, name }: ThingProperty) => pattern.test(id) || pattern.test(name ?? '')
const isLightEffectProperty = (property: ThingProperty) =>
  matchesIdOrName(/lighting_effect|light_effect|照明灯效/i, property)
const isLevelProperty = (property: ThingProperty) => matchesIdOrName(/gear|mode|挡位|模式/i, property)
export const isBooleanProperty = (property?: ThingProperty) => /^bool/.test(property?.valueType?.type ?? '')
export const isPercentUnit = (unit: string) => unit === '%' || /^percent$/i.test(unit)

const getLevelName = (level: unknown) => (Number(level) ? `${level}档` : '关闭')

/**
 * Returns all levels of a property, such as the speeds of a pump, if the thing model defines the lowest and the highest
 * level. Otherwise returns undefined.
 */
function findLevelChoices(property: ThingProperty): Choice[] | undefined {
  const [metric] = property.expands?.metrics ?? []
  if (!isLevelProperty(property) || !metric?.range || !Array.isArray(metric.value) || metric.value.length !== 2)
    return undefined
  const [low, high] = metric.value.map(Number)
  return Array.from({ length: high - low + 1 }, (_, i) => ({ value: low + i, name: getLevelName(low + i) }))
}

const getEnumChoices = ({ valueType }: ThingProperty): Choice[] =>
  (valueType?.elements ?? []).map(({ value, text }) => ({ value, name: text || String(value) }))

const isNumericValue = (value: unknown) => String(value).trim() !== '' && Number.isFinite(Number(value))
/** Changes the names of levels that are only numbers, such as "3" to "3档" (level 3). */
const formatLevelNames = (levels: Choice[]): Choice[] =>
  levels.map((level) =>
    level.name.includes('档') || !isNumericValue(level.value) ? level : { ...level, name: getLevelName(level.value) },
  )

// ---- Brightness --------------------------------------------------------------------------------------------------

/**
 * Returns the lowest and the highest value of a brightness property that must be converted to percent, because the
 * device counts in another range, such as 0 to 255. Returns undefined for all other properties.
 */
function findBrightnessRange(property: ThingProperty | undefined) {
  const { min, max, unit = '' } = property?.valueType ?? {}
  const isBrightness = !!property && matchesIdOrName(/brightness|亮度/i, property) && isPercentUnit(unit)
  if (!isBrightness || min === undefined || max === undefined) return undefined
  // The device uses percent if the highest value is 100. The lowest value of some of these devices is 1, not 0.
  return max === 100 && min <= 1 ? undefined : { min, max }
}

/**
 * Converts a value that users see to the value that the device needs: a brightness from percent to the range of the
 * device. Returns other values unchanged.
 */
export function toDeviceValue(property: ThingProperty | undefined, displayedValue: unknown): unknown {
  const range = findBrightnessRange(property)
  return range && isNumericValue(displayedValue)
    ? Math.round(range.min + (Number(displayedValue) / 100) * (range.max - range.min))
    : displayedValue
}

/**
 * Converts a value of a device to the value that users see: a brightness to percent. Returns other values unchanged.
 */
export function toDisplayedValue(property: ThingProperty | undefined, deviceValue: unknown): unknown {
  const range = findBrightnessRange(property)
  return range && isNumericValue(deviceValue)
    ? Math.round(((Number(deviceValue) - range.min) / (range.max - range.min)) * 100)
    : deviceValue
}

// ---- Actions -----------------------------------------------------------------------------------------------------

const OTHER_CATEGORY = '其他功能'

function createPropertyOptions(property: ThingProperty): ActionOption[] {
  const { id, valueType, expands } = property
  const name = property.name || id
  const category = expands?.groupName ? `${expands.groupName}配置` : OTHER_CATEGORY
  const createActionOption = (
    label: string,
    details: Pick<ActionOption, 'requiredInput' | 'value' | 'choices'>,
  ): ActionOption => ({
    key: 'value' in details ? `${id}_${details.value}` : id,
    name: label,
    category,
    property,
    ...details,
  })

  if (id === 'favorite_color_array') return []
  if (id === 'favorite_color_index') return [createActionOption(name, { requiredInput: 'favourite' })]
  if (isBooleanProperty(property)) {
    const subject = name.replace(/开关$/, '').replace(/控制$/, '')
    return [
      createActionOption(`开启${subject}`, { requiredInput: 'nothing', value: true }),
      createActionOption(`关闭${subject}`, { requiredInput: 'nothing', value: false }),
    ]
  }
  const elements = getEnumChoices(property)
  const isList = valueType?.type === 'enum'
  if (isList && !isLevelProperty(property) && !isLightEffectProperty(property)) {
    return elements.map(({ value, name: text }) =>
      createActionOption(`${name}: ${text}`, { requiredInput: 'nothing', value, choices: elements }),
    )
  }
  const choices =
    isList && isLevelProperty(property) ? formatLevelNames(elements) : isList ? elements : findLevelChoices(property)
  if (choices) return [createActionOption(`选择${name}`, { requiredInput: 'choice', choices })]
  return [createActionOption(name, { requiredInput: /color|颜色/i.test(id) ? 'colour' : 'value' })]
}

const createFunctionOption = (thingFunction: ThingFunction): ActionOption => ({
  key: thingFunction.id,
  name: thingFunction.name || thingFunction.id,
  category: '功能调用',
  requiredInput: thingFunction.inputs?.length ? 'inputs' : 'nothing',
  thingFunction,
})

/** Lists all actions that scenes can use for a device. */
export const getActionTypesFromMetadata = ({ functions, properties }: ThingModel): ActionOption[] => [
  ...functions.map(createFunctionOption),
  ...properties
    .filter(({ expands }) => expands?.type?.includes('write') && expands.groupId?.startsWith('user_'))
    .flatMap(createPropertyOptions),
]

/** Groups options by category. Options without a category come first. */
export function categorizedOptions(options: readonly ActionOption[]): [category: string, options: ActionOption[]][] {
  const categories = [...new Set(options.map((option) => option.category))]
  const inOrder = categories.sort((a, b) => Number(b === OTHER_CATEGORY) - Number(a === OTHER_CATEGORY))
  return inOrder.map((category) => [category, options.filter((option) => option.category === category)])
}

/** Finds the option that matches the action of a task, even if users can't choose this option any more. */
export function findActionOption(action: TaskAction, model: ThingModel | null | undefined): ActionOption | undefined {
  if (action.actionType === 'function') {
    const thingFunction = model?.functions.find((one) => one.id === action.functionId)
    return thingFunction && createFunctionOption(thingFunction)
  }
  const property = findProperty(model, action.propertyId)
  const options = property ? createPropertyOptions(property) : []
  return options.find((one) => one.requiredInput !== 'nothing' || String(one.value) === String(action.value))
}

/** Returns the name of one of the user's favourite colours, such as "收藏颜色 1" for the index 0. */
export const getFavoriteColorName = (index: unknown) => `收藏颜色 ${Number(index) + 1}`

/** Formats the value that the user has chosen for an action, such as a colour or a level. */
export function formatChosenValue({ value }: TaskAction, option: ActionOption | undefined): string {
  if (isEmpty(value)) return ''
  if (option?.requiredInput === 'colour') return numberToHex(Number(value))
  if (option?.requiredInput === 'favourite')
    return Number(value) >= 0 && Number(value) <= 5 ? getFavoriteColorName(value) : ''
  return option?.choices?.find((one) => String(one.value) === String(value))?.name ?? ''
}

/** Describes an action in a few words, such as "开启照明", "设置亮度为40" or "喂食 份数:2". */
export function formatActionLabel(action: TaskAction, model: ThingModel | null | undefined): string {
  const option = findActionOption(action, model)
  if (!option) return action.typeName
  if (option.thingFunction) {
    const [first] = option.thingFunction.inputs ?? []
    const input = first && action.functionInputs[first.id]
    return isEmpty(input) ? option.name : `${option.name} ${first.name}:${input}`
  }
  if (option.requiredInput === 'nothing' && isBooleanProperty(option.property)) return option.name
  const subject = option.requiredInput === 'favourite' ? '' : option.property!.name || option.property!.id
  return `设置${subject}为${formatChosenValue(action, option) || action.value}`
}

// ---- Conditions --------------------------------------------------------------------------------------------------

/** Lists all properties that can be used as the condition of a task. */
export const getConditionParamsFromMetadata = (model: ThingModel): ParamOption[] =>
  model.properties
    .filter(({ expands }) => {
      return !expands?.type || (expands.type.includes('report') && expands.groupId?.includes('user_'))
    })
    .filter((property) => !matchesIdOrName(/color|颜色|rgb/i, property))
    .map((property) => ({
      value: property.id,
      name: property.name || property.id,
      choices: findPropertyChoices(property),
    }))

/** Returns the possible values of a property, or undefined if it isn't limited to a few values. */
export const findPropertyChoices = (property: ThingProperty): Choice[] | undefined =>
  findLevelChoices(property) ?? (property.valueType?.type === 'enum' ? getEnumChoices(property) : undefined)

const SWITCH_OPERATORS: Choice[] = [
  { value: 'eq_true', name: '处于开启' },
  { value: 'eq_false', name: '处于关闭' },
]

/** Returns the operators that can be used to compare a property with a value. */
export function getOperatorChoices(property: ThingProperty | undefined): Choice[] {
  if (isBooleanProperty(property)) return SWITCH_OPERATORS
  const isFixed = property && (findPropertyChoices(property) || isLightEffectProperty(property))
  return isFixed ? operators.filter((one) => one.value === 'eq') : operators
}

export const formatOperator = (operator: string) =>
  [...SWITCH_OPERATORS, ...operators].find((one) => one.value === operator)?.name ?? operator

// ---- Units and placeholders --------------------------------------------------------------------------------------

/** Converts the name of a unit to its symbol, such as "°C" for "celsius". Returns an unknown unit unchanged. */
export const formatUnit = (unit = '') => unitMapping[unit.toLowerCase()] || unit

export const getPropertyUnit = (property: ThingProperty | undefined) =>
  property ? formatUnit(property.valueType?.unit) || properties[property.id]?.unit || '' : ''

export const isPercentProperty = (property: ThingProperty | undefined) => isPercentUnit(getPropertyUnit(property))

export function getInputPlaceholder({ id, valueType }: ThingProperty): string {
  if (/^(int|long)$/.test(valueType?.type)) return String(valueType.min ?? '0')
  if (/^(float|double)$/.test(valueType?.type)) return String(valueType.min ?? '0.0')
  return properties[id]?.placeholder || '请输入'
}

export const isInputRequired = ({ expands }: FunctionInput) => expands?.required !== false
