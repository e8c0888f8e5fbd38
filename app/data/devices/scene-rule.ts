import { log } from '../../shell/log'
import type { ThingProperty } from './device'
import {
  toDisplayedValue,
  isBooleanProperty,
  formatActionLabel,
  findProperty,
  toDeviceValue,
  type FindThingModel,
} from './scene-options'
import {
  isEmpty,
  isPlaceholderDevice,
  createEmptyTask,
  type SceneTaskRecord,
  type TaskAction,
  type TaskCondition,
  type TaskDevice,
  type TriggerMode,
} from './scene-task'

/**
 * Converts tasks of scenes to the rules that the backend stores, and back. Other apps use the same rules. So parts that
 * the user doesn't change, or that this app doesn't know, must be saved unchanged.
 */

/** Name that rules use for the operator of a condition, such as "btw" for "between". */
type RuleOperator = string

interface RuleTerm {
  column?: string
  value?: unknown
  type?: string
  termType?: RuleOperator
  options?: unknown[]
  terms?: RuleTerm[]
}

interface RuleDevice {
  productId?: string
  selectorValues?: { value?: unknown; name?: string }[]
  operation?: { operator?: string; readProperties?: string[] }
  message?: {
    messageType?: string
    properties?: Record<string, unknown>
    functionId?: string
    inputs?: { name?: string; value?: unknown }[]
  }
}

interface RuleAction {
  device?: RuleDevice
  options?: Record<string, unknown>
}

interface RuleGroup {
  parallel?: boolean
  actions?: RuleAction[]
}

export interface SceneRule extends RuleGroup {
  id?: string
  name?: string
  terms?: RuleTerm[] | null
  branches?: { when?: RuleTerm[]; then?: RuleGroup[] }[]
  options?: {
    trigger?: { time?: string; selectorValues?: RuleDevice['selectorValues'] }
    when?: { terms?: { terms?: unknown[][] }[] }[]
  }
  description?: string
  trigger?: {
    type?: string
    device?: RuleDevice | null
    timer?: { cron?: string | null; once?: { time?: string } | null; when?: number[] | null } | null
    terms?: RuleTerm[]
  }
  triggerType?: string
}

// ---- Times -------------------------------------------------------------------------------------------------------

/**
 * Converts a time and days of the week to a cron expression, in which the days go from 1 for Monday to 7 for Sunday.
 */
export function convertTimeToCron(time: string, repeat: readonly number[]): string {
  if (!time) return '0 0 8 * * ?'
  const [hour, minute] = time.split(':')
  const days = repeat.map((day) => day || 7).join()
  return days ? `0 ${minute} ${hour} ? * ${days}` : `0 ${minute} ${hour} * * ?`
}

export function parseCronExpression(cron: string): Pick<SceneTaskRecord, 'triggerTime' | 'repeat'> {
  const [, minute, hour, , , days] = cron.split(' ')
  if (!days) return { triggerTime: '08:00', repeat: [] }
  const repeat = days.split(',').flatMap((piece) => {
    const [first, last = first] = piece.split('-').map((day) => parseInt(day))
    return first ? Array.from({ length: last - first + 1 }, (_, i) => (first + i) % 7) : []
  })
  return { triggerTime: `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`, repeat }
}

// ---- From task to rule -------------------------------------------------------------------------------------------

/** Converts the operator of a task's condition to the name that rules use for it, such as "btw" for "between". */
export function convertOperatorToTermType(taskOperator: TaskCondition['operator']): RuleOperator {
  if (taskOperator === 'between') return 'btw'
  return ['gt', 'gte', 'lt', 'lte'].includes(taskOperator) ? taskOperator : 'eq'
}

function getThreshold({ operator, value, minValue, maxValue }: TaskCondition): unknown {
  if (operator === 'between') return [minValue, maxValue]
  return operator === 'eq_true' ? true : operator === 'eq_false' ? false : value
}

const toNumberIfNumeric = (value: unknown) =>
  typeof value === 'string' && value.trim() && Number.isFinite(Number(value)) ? Number(value) : value
/** Creates the list of selected devices for a rule. It contains only the device of the task. */
const createSelectedDeviceList = ({ device, deviceName }: TaskDevice) => [{ value: device, name: deviceName || '设备' }]

/** Creates the fields of a rule that depend on the trigger of the task. */
function createRuleTriggerFields(
  { triggerType, triggerTime, repeat, condition }: SceneTaskRecord,
  productId: string,
  findModel: FindThingModel,
) {
  if (triggerType === 'time') {
    const cron = convertTimeToCron(triggerTime, repeat)
    const unused = { when: null, mod: null, period: null, periods: null, once: null, multi: null }
    const timer = { trigger: 'cron', scheduleTags: null, cron, ...unused }
    return {
      terms: null,
      when: [],
      options: { trigger: { time: triggerTime || '08:00', cron, type: '定时触发' } },
      trigger: { type: 'timer', typeName: '定时触发', device: null, timer, configuration: null },
    }
  }
  if (triggerType !== 'condition' || !condition.device) {
    const trigger = { type: 'manual', typeName: '手动触发', device: null, timer: null, configuration: {} }
    return { terms: null, when: [], options: { trigger: {} }, trigger }
  }

  const { triggerMode, param, paramName } = condition
  const termType = convertOperatorToTermType(condition.operator)
  const watchedProperty = findProperty(findModel(condition.productId), param)
  const threshold = getThreshold(condition)
  const value = Array.isArray(threshold)
    ? threshold.map((one) => toDeviceValue(watchedProperty, one))
    : toDeviceValue(watchedProperty, threshold)
  const term = { column: param, termType, value, type: 'and', options: [], terms: [] }
  const branchTerm = {
    column: param,
    value: { source: 'manual', value },
    type: 'and',
    termType,
    options: [],
    terms: [],
  }
  const displayedTerm = [paramName || param, termType, { ...(Array.isArray(value) ? value : [value]) }, 'and']
  return {
    terms: triggerMode === 'reportProperty' && param ? [term] : null,
    when: param ? [{ type: 'and', termType, options: [], terms: [branchTerm] }] : [],
    options: {
      trigger: {
        name: condition.deviceName || '设备',
        extraName: '',
        onlyName: false,
        type: { reportProperty: '属性上报', online: '设备上线', offline: '设备离线' }[triggerMode],
        typeIcon: 'icon-file-upload-outline',
        productName: '',
        selectorIcon: 'icon-shebei1',
        action: '',
      },
      ...(param && {
        when: [{ terms: [{ terms: [displayedTerm] }], branchName: '条件', executeAnyway: true, groupIndex: 1 }],
      }),
    },
    trigger: {
      type: 'device',
      typeName: '设备触发',
      device: {
        productId: condition.productId || productId,
        selector: 'fixed',
        selectorValues: createSelectedDeviceList(condition),
        source: 'fixed',
        operation: { operator: triggerMode },
      },
      timer: null,
      configuration: null,
    },
  }
}

function createDeviceCommand({ actionType, propertyId, functionId, functionInputs }: TaskAction, value: unknown) {
  if (actionType === 'property') {
    const properties = { [propertyId]: { value: toNumberIfNumeric(value), source: 'fixed' } }
    return { messageType: 'WRITE_PROPERTY', properties, inputs: [] }
  }
  if (actionType !== 'function') return {}
  const inputs = Object.entries(functionInputs)
    .filter(([, input]) => !isEmpty(input))
    .map(([name, input]) => ({ name, value: { source: 'fixed', upperKey: 1, value: toNumberIfNumeric(input) } }))
  return { messageType: 'INVOKE_FUNCTION', functionId, inputs }
}

function createRuleAction(
  { name, action }: SceneTaskRecord,
  sceneName: string,
  target: TaskDevice,
  findModel: FindThingModel,
) {
  const { productId } = target
  const { propertyId, functionId, value } = action
  const deviceValue = toDeviceValue(findProperty(findModel(productId), propertyId), value)
  const selectorValues = createSelectedDeviceList(target)
  return {
    executor: 'device',
    device: {
      source: 'fixed',
      upperKey: '',
      selector: 'fixed',
      selectorValues,
      productId,
      message: createDeviceCommand(action, deviceValue),
    },
    terms: null,
    configuration: null,
    options: {
      selector: 'fixed',
      triggerName: name || sceneName || '智能场景',
      productName: selectorValues[0].name,
      name: [selectorValues[0].name],
      propertiesName: formatActionLabel(action, findModel(productId)) || propertyId || functionId || '属性',
      propertiesValue: isEmpty(value) ? 0 : value,
      otherColumns: [],
      columnMap: {},
      type: '设置',
      columns: [],
    },
  }
}

/** Beginning of the description for tasks that the user hasn't described. */
const DEFAULT_DESCRIPTION_PREFIX = '场景动作由智能宠物平台自动创建:'

/**
 * Converts the trigger of a task to text, to find out later whether the user has changed it. Names of devices are left
 * out, because a new name doesn't change the trigger.
 */
const serializeTrigger = ({ triggerType, triggerTime, repeat, condition }: SceneTaskRecord) => {
  if (triggerType === 'time') return JSON.stringify([triggerTime, repeat])
  const { device, triggerMode, param, operator } = condition
  return triggerType + JSON.stringify([device, triggerMode, param, operator, getThreshold(condition)])
}
/** Converts the action of a task to text, to find out later whether the user has changed it. */
const serializeAction = ({ action }: SceneTaskRecord) => {
  const { device, actionType, propertyId, functionId, value, functionInputs } = action
  return JSON.stringify([device, actionType, propertyId, functionId, value, functionInputs])
}

/** Converts a task to the rule that the backend stores. */
export function convertTaskToSceneRule(
  task: SceneTaskRecord,
  scene: { id?: number | string | null; name?: string },
  findModel: FindThingModel,
): SceneRule {
  const { condition, action, stored, triggerType } = task
  const target = action.device ? action : condition
  const sceneName = scene.name ?? ''
  const { terms, when, options, trigger } = createRuleTriggerFields(task, target.productId, findModel)
  const ruleAction = createRuleAction(task, sceneName, target, findModel)
  const currentDescription = task.description || stored?.rule.description || DEFAULT_DESCRIPTION_PREFIX
  const rule: SceneRule = {
    id: String(scene.id ?? ''),
    name: sceneName || '场景规则',
    terms,
    parallel: false,
    branches: target.device ? [createRuleBranch(when, ruleAction)] : [],
    options: options as SceneRule['options'],
    description: currentDescription.startsWith(DEFAULT_DESCRIPTION_PREFIX)
      ? DEFAULT_DESCRIPTION_PREFIX + (task.name || sceneName || '未命名')
      : currentDescription,
    trigger,
    triggerType,
  }
  if (!stored) return rule

  const isSameTrigger = stored.trigger === serializeTrigger(task)
  const isSameAction = stored.action === serializeAction(task)
  // `structuredClone()` can't be used, because it throws for reactive objects.
  const storedRule: SceneRule = JSON.parse(JSON.stringify(stored.rule))
  const { id, name, description } = rule
  const mergedRule = { ...rule, branches: [], ...storedRule, id, name, description }
  const [branch] = mergedRule.branches
  if (branch) mergedRule.branches[0] = { ...createRuleBranch(when, ruleAction), ...branch }
  if (!isSameTrigger) {
    Object.assign(mergedRule, { terms, options, trigger, triggerType })
    if (branch) mergedRule.branches[0].when = when
  }
  const actions = findRuleActions(mergedRule)
  if (!isSameAction && actions) actions[0] = ruleAction
  else if (!isSameAction) mergedRule.branches = rule.branches!
  else if (actions?.[0].options) actions[0].options.triggerName = ruleAction.options.triggerName

  // Several actions of a template can have a placeholder for the same device, but the user chooses the device only
  // once.
  const groups = [...mergedRule.branches.flatMap((one) => one.then ?? []), mergedRule]
  for (const { device } of groups.flatMap((group) => group.actions ?? [])) {
    const hasPlaceholder = device && isPlaceholderDevice(getTaskDeviceFromRule(device))
    if (hasPlaceholder && !isPlaceholderDevice(target)) {
      Object.assign(device, { selectorValues: createSelectedDeviceList(target), productId: target.productId })
    }
  }
  return mergedRule
}

const createRuleBranch = (conditions: RuleTerm[], action: RuleAction) => ({
  when: conditions,
  shakeLimit: {
    enabled: false,
    time: 1,
    threshold: 1,
    continuous: false,
    alarmFirst: false,
    outputFirst: false,
    rolling: false,
  },
  then: [{ parallel: true, actions: [action] }],
  executeAnyway: true,
  branchName: '条件',
})

// ---- From rule to task -------------------------------------------------------------------------------------------

/** Returns a value from a rule. In some rules, the value is wrapped in an object with the field `value`. */
const unwrapRuleValue = (value: unknown) =>
  value && typeof value === 'object' && 'value' in value ? (value as { value: unknown }).value : value

/**
 * Finds the list of actions in a rule. Rules from other apps contain this list in different places. This app shows only
 * the first action of the list.
 */
function findRuleActions(rule: SceneRule): RuleAction[] | undefined {
  const [first, second] = rule.branches?.[0]?.then ?? []
  const candidates = [first?.parallel ? first : undefined, second, rule, first]
  return candidates.find((group) => group?.actions?.length)?.actions
}

function getTaskDeviceFromRule(ruleDevice: RuleDevice, selectedDevice = ruleDevice.selectorValues?.[0]): TaskDevice {
  return {
    device: String(selectedDevice?.value ?? ''),
    deviceName: selectedDevice?.name ?? '',
    productId: String(ruleDevice.productId ?? ''),
  }
}

function convertRuleTermToCondition(
  term: RuleTerm | undefined,
  property: ThingProperty | undefined,
): Partial<TaskCondition> {
  const isSwitch = isBooleanProperty(property)
  if (!term) return isSwitch ? { operator: 'eq_true', value: true } : {}
  const value = unwrapRuleValue(term.value)
  if (term.termType === 'btw' && Array.isArray(value)) {
    const [minValue, maxValue] = value.map((one) => toDisplayedValue(property, one))
    return { operator: 'between', value, minValue, maxValue }
  }
  const isOn = value === true || (isSwitch && ['true', '1', ''].includes(String(value ?? '')))
  const isOff = value === false || (isSwitch && ['false', '0'].includes(String(value)))
  if (term.termType === 'eq' && isOn) return { operator: 'eq_true', value: true }
  if (term.termType === 'eq' && isOff) return { operator: 'eq_false', value: false }
  return { operator: (term.termType ?? 'eq') as TaskCondition['operator'], value: toDisplayedValue(property, value) }
}

function setTriggerFromRule(task: SceneTaskRecord, rule: SceneRule, findModel: FindThingModel): void {
  const { type, timer, device, terms } = rule.trigger ?? {}
  if (type === 'timer' && timer) {
    task.triggerType = 'time'
    if (timer.cron) Object.assign(task, parseCronExpression(timer.cron))
    if (timer.once) {
      task.triggerTime = String(timer.once.time).slice(0, 5)
      task.repeat = (timer.when ?? []).map((day) => day % 7)
    }
  }
  if (type !== 'device' || !device) return

  const triggerMode = (device.operation?.operator ?? 'reportProperty') as TriggerMode
  const when = rule.branches?.[0]?.when?.[0]?.terms
  const term = [terms, rule.terms, when].find((list) => list?.length)?.[0]
  const watchedDevice = getTaskDeviceFromRule(
    device,
    device.selectorValues?.[0] ?? rule.options?.trigger?.selectorValues?.[0],
  )
  const column = term?.column ?? device.operation?.readProperties?.[0] ?? ''
  const param = column.replace(/^properties\./, '').replace(/\.last$/, '')
  const property = findProperty(findModel(watchedDevice.productId), param)
  const displayedName = rule.options?.when?.[0]?.terms?.[0]?.terms?.[0]?.[0]
  task.triggerType = 'condition'
  Object.assign(task.condition, watchedDevice, {
    triggerMode,
    param,
    paramName: property?.name ?? displayedName ?? param,
    ...convertRuleTermToCondition(term, property),
  })
}

function setActionFromRule(task: SceneTaskRecord, rule: SceneRule, findModel: FindThingModel): void {
  const ruleAction = findRuleActions(rule)?.[0]
  if (!ruleAction?.device) return
  const { message } = ruleAction.device
  Object.assign(task.action, getTaskDeviceFromRule(ruleAction.device), {
    typeName: ruleAction.options?.propertiesName ?? '',
  })

  const [writtenProperty] = Object.entries(message?.properties ?? {})
  if (message?.messageType === 'WRITE_PROPERTY' && writtenProperty) {
    const [propertyId, value] = writtenProperty
    const property = findProperty(findModel(task.action.productId), propertyId)
    Object.assign(task.action, {
      actionType: 'property',
      propertyId,
      value: toDisplayedValue(property, unwrapRuleValue(value)),
    })
  }
  if (message?.messageType === 'INVOKE_FUNCTION') {
    const filledInputs = (message.inputs ?? []).filter((input) => input.name && !isEmpty(input.value))
    task.action.actionType = 'function'
    task.action.functionId = message.functionId ?? ''
    task.action.functionInputs = Object.fromEntries(
      filledInputs.map(({ name, value }) => [name, unwrapRuleValue(value)]),
    )
  }
}

/** The fields of a task that aren't part of its rule. */
type TaskHeading = Pick<SceneTaskRecord, 'id' | 'name' | 'description'>

/**
 * Converts the stored rule of a task (its field `config`) to a task that users can edit. The rule can be JSON text or
 * an object. If it can't be read, the task stays empty.
 */
export function convertConfigToTask(config: unknown, heading: TaskHeading, findModel: FindThingModel): SceneTaskRecord {
  const { id, name, description } = heading
  const task: SceneTaskRecord = { ...createEmptyTask(), id, name, description, triggerType: 'manual' }
  try {
    const parsedRule = (typeof config === 'string' ? JSON.parse(config) : config) as SceneRule | null
    if (!parsedRule || typeof parsedRule !== 'object') return task
    setTriggerFromRule(task, parsedRule, findModel)
    setActionFromRule(task, parsedRule, findModel)
    task.stored = { rule: parsedRule, trigger: serializeTrigger(task), action: serializeAction(task) }
  } catch (error) {
    log('warn', 'data/scene-rule', '场景规则解析失败:', id, error)
  }
  return task
}
