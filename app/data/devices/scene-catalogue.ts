import mapping from '../../../art/data/product-property-mapping.json'
import { numberToHex } from '../general/colours'
import type { FunctionInput, ThingFunction, ThingProperty } from './device'
import { isEmpty, type TaskAction, type TaskCondition } from './scene-task'
import type { ThingLists } from './thing-model'

/** What a device's thing model lets a scene do with it and watch of it, in the user's words. */

const { operators, properties, unitMapping } = mapping as {
  operators: { value: TaskCondition['operator']; name: string }[]
  properties: Record<string, { unit: string; placeholder: string }>
  unitMapping: Record<string, string>
}

/** The thing model of a product, as far as it is at hand. */
export type ModelOf = (productId: string) => ThingLists | null | undefined

export interface Choice {
  value: unknown
  name: string
}

/** Something that a device can be told to do. */
export interface ActionOption {
  /** Tells it from the device's other options. */
  key: string
  name: string
  category: string
  /** What is still to be said before it can be done. */
  asks: 'nothing' | 'value' | 'colour' | 'favourite' | 'choice' | 'inputs'
  property?: ThingProperty
  /** Written when nothing is asked. */
  value?: unknown
  choices?: Choice[]
  task?: ThingFunction
}

/** A reading that a device can be watched for. */
interface ParamOption {
  value: string
  name: string
  choices?: Choice[]
}

// ---- Properties --------------------------------------------------------------------------------------------------

export const propertyOf = (model: ThingLists | null | undefined, id: string) =>
  model?.properties.find((one) => one.id === id)

/** Whether the property's id or name speaks of one of these. */
const speaksOf = (words: RegExp, { id, name }: ThingProperty) => words.test(id) || words.test(name ?? '')
const isEffect = (property: ThingProperty) => speaksOf(/lighting_effect|light_effect|照明灯效/i, property)
const isGear = (property: ThingProperty) => speaksOf(/gear|mode|挡位|模式/i, property)
export const isBoolean = (property?: ThingProperty) => /^bool/.test(property?.valueType?.type ?? '')
export const isPercent = (unit: string) => unit === '%' || /^percent$/i.test(unit)

const gearName = (value: unknown) => (Number(value) ? `${value}档` : '关闭')

/** The gears of a property that names their range. */
function gearRangeOf(property: ThingProperty): Choice[] | undefined {
  const [metric] = property.expands?.metrics ?? []
  if (!isGear(property) || !metric?.range || !Array.isArray(metric.value) || metric.value.length !== 2) return undefined
  const [low, high] = metric.value.map(Number)
  return Array.from({ length: high - low + 1 }, (_, i) => ({ value: low + i, name: gearName(low + i) }))
}

const elementsOf = ({ valueType }: ThingProperty): Choice[] =>
  (valueType?.elements ?? []).map(({ value, text }) => ({ value, name: text || String(value) }))

const isNumber = (value: unknown) => String(value).trim() !== '' && Number.isFinite(Number(value))
const withGearName = (element: Choice): Choice =>
  element.name.includes('档') || !isNumber(element.value) ? element : { ...element, name: gearName(element.value) }

// ---- Brightness --------------------------------------------------------------------------------------------------

/** The range of a brightness that people know in percent and the device counts in something else. */
function foreignRange(property: ThingProperty | undefined) {
  const { min, max, unit = '' } = property?.valueType ?? {}
  const isBrightness = !!property && speaksOf(/brightness|亮度/i, property) && isPercent(unit)
  if (!isBrightness || min === undefined || max === undefined) return undefined
  // A light that cannot go down to 0 counts in percent all the same.
  return max === 100 && min <= 1 ? undefined : { min, max }
}

export function toDeviceValue(property: ThingProperty | undefined, value: unknown): unknown {
  const range = foreignRange(property)
  return range && isNumber(value) ? Math.round(range.min + (Number(value) / 100) * (range.max - range.min)) : value
}

export function fromDeviceValue(property: ThingProperty | undefined, value: unknown): unknown {
  const range = foreignRange(property)
  return range && isNumber(value) ? Math.round(((Number(value) - range.min) / (range.max - range.min)) * 100) : value
}

// ---- Actions -----------------------------------------------------------------------------------------------------

const OTHER = '其他功能'

function optionsOfProperty(property: ThingProperty): ActionOption[] {
  const { id, valueType, expands } = property
  const name = property.name || id
  const category = expands?.groupName ? `${expands.groupName}配置` : OTHER
  const option = (label: string, more: Pick<ActionOption, 'asks' | 'value' | 'choices'>): ActionOption => ({
    key: 'value' in more ? `${id}_${more.value}` : id,
    name: label,
    category,
    property,
    ...more,
  })

  if (id === 'favorite_color_array') return []
  if (id === 'favorite_color_index') return [option(name, { asks: 'favourite' })]
  if (isBoolean(property)) {
    const switched = name.replace(/开关$/, '').replace(/控制$/, '')
    return [
      option(`开启${switched}`, { asks: 'nothing', value: true }),
      option(`关闭${switched}`, { asks: 'nothing', value: false }),
    ]
  }
  const elements = elementsOf(property)
  const isList = valueType?.type === 'enum'
  if (isList && !isGear(property) && !isEffect(property)) {
    return elements.map(({ value, name: text }) =>
      option(`${name}: ${text}`, { asks: 'nothing', value, choices: elements }),
    )
  }
  const choices = isList && isGear(property) ? elements.map(withGearName) : isList ? elements : gearRangeOf(property)
  if (choices) return [option(`选择${name}`, { asks: 'choice', choices })]
  return [option(name, { asks: /color|颜色/i.test(id) ? 'colour' : 'value' })]
}

const optionOfFunction = (task: ThingFunction): ActionOption => ({
  key: task.id,
  name: task.name || task.id,
  category: '功能调用',
  asks: task.inputs?.length ? 'inputs' : 'nothing',
  task,
})

/** Everything that a device can be told. */
export const getActionTypesFromMetadata = ({ functions, properties }: ThingLists): ActionOption[] => [
  ...functions.map(optionOfFunction),
  ...properties
    .filter(({ expands }) => expands?.type?.includes('write') && expands.groupId?.startsWith('user_'))
    .flatMap(optionsOfProperty),
]

/** The options by category; what belongs nowhere comes first. */
export function categorizedOptions(options: readonly ActionOption[]): [category: string, options: ActionOption[]][] {
  const categories = [...new Set(options.map((option) => option.category))]
  const inOrder = categories.sort((a, b) => Number(b === OTHER) - Number(a === OTHER))
  return inOrder.map((category) => [category, options.filter((option) => option.category === category)])
}

/** The option behind an action, also one that the device no longer offers. */
export function optionOfAction(action: TaskAction, model: ThingLists | null | undefined): ActionOption | undefined {
  if (action.actionType === 'function') {
    const task = model?.functions.find((one) => one.id === action.functionId)
    return task && optionOfFunction(task)
  }
  const property = propertyOf(model, action.propertyId)
  const options = property ? optionsOfProperty(property) : []
  return options.find((one) => one.asks !== 'nothing' || String(one.value) === String(action.value))
}

export const favouriteName = (index: unknown) => `收藏颜色 ${Number(index) + 1}`

/** What the user chose for an option that asks for a choice. */
export function chosenName({ value }: TaskAction, option: ActionOption | undefined): string {
  if (isEmpty(value)) return ''
  if (option?.asks === 'colour') return numberToHex(Number(value))
  if (option?.asks === 'favourite') return Number(value) >= 0 && Number(value) <= 5 ? favouriteName(value) : ''
  return option?.choices?.find((one) => String(one.value) === String(value))?.name ?? ''
}

/** What an action does, in a few words: "开启照明", "设置亮度为40", "喂食 份数:2". */
export function labelOfAction(action: TaskAction, model: ThingLists | null | undefined): string {
  const option = optionOfAction(action, model)
  if (!option) return action.typeName
  if (option.task) {
    const [first] = option.task.inputs ?? []
    const input = first && action.functionInputs[first.id]
    return isEmpty(input) ? option.name : `${option.name} ${first.name}:${input}`
  }
  if (option.asks === 'nothing' && isBoolean(option.property)) return option.name
  const subject = option.asks === 'favourite' ? '' : option.property!.name || option.property!.id
  return `设置${subject}为${chosenName(action, option) || action.value}`
}

// ---- Conditions --------------------------------------------------------------------------------------------------

/** Everything that a device can be watched for. */
export const getConditionParamsFromMetadata = (model: ThingLists): ParamOption[] =>
  model.properties
    .filter(({ expands }) => {
      return !expands?.type || (expands.type.includes('report') && expands.groupId?.includes('user_'))
    })
    .filter((property) => !speaksOf(/color|颜色|rgb/i, property))
    .map((property) => ({ value: property.id, name: property.name || property.id, choices: choicesOfParam(property) }))

/** The values that a watched property can have, when they are few. */
export const choicesOfParam = (property: ThingProperty): Choice[] | undefined =>
  gearRangeOf(property) ?? (property.valueType?.type === 'enum' ? elementsOf(property) : undefined)

const SWITCHED: Choice[] = [
  { value: 'eq_true', name: '处于开启' },
  { value: 'eq_false', name: '处于关闭' },
]

/** The ways to compare a watched property. */
export function operatorsFor(property: ThingProperty | undefined): Choice[] {
  if (isBoolean(property)) return SWITCHED
  const isFixed = property && (choicesOfParam(property) || isEffect(property))
  return isFixed ? operators.filter((one) => one.value === 'eq') : operators
}

export const operatorName = (operator: string) =>
  [...SWITCHED, ...operators].find((one) => one.value === operator)?.name ?? operator

// ---- Units and hints ---------------------------------------------------------------------------------------------

export const shownUnit = (unit = '') => unitMapping[unit.toLowerCase()] || unit

export const unitOf = (property: ThingProperty | undefined) =>
  property ? shownUnit(property.valueType?.unit) || properties[property.id]?.unit || '' : ''

export const isPercentage = (property: ThingProperty | undefined) => isPercent(unitOf(property))

export function placeholderOf({ id, valueType }: ThingProperty): string {
  if (/^(int|long)$/.test(valueType?.type)) return String(valueType.min ?? '0')
  if (/^(float|double)$/.test(valueType?.type)) return String(valueType.min ?? '0.0')
  return properties[id]?.placeholder || '请输入'
}

export const isRequired = ({ expands }: FunctionInput) => expands?.required !== false
