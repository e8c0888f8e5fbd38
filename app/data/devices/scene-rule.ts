import { log } from '../../shell/log'
import type { ThingProperty } from './device'
import { fromDeviceValue, isBoolean, labelOfAction, propertyOf, toDeviceValue, type ModelOf } from './scene-catalogue'
import {
  isEmpty,
  isPlaceholder,
  newTask,
  type SceneTaskRecord,
  type TaskAction,
  type TaskCondition,
  type TaskDevice,
  type TriggerMode,
} from './scene-task'

/**
 * Tasks of smart scenes as the backend stores them. That form is a contract with the backend and other apps: what the
 * user does not change, and what this app does not understand, is stored as it was.
 */

interface RuleTerm {
  column?: string
  value?: unknown
  type?: string
  termType?: string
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

/** The stored form counts weekdays from 1 for Monday to 7. */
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

// ---- Writing -----------------------------------------------------------------------------------------------------

export function convertOperatorToTermType(operator: string): string {
  if (operator === 'between') return 'btw'
  return ['gt', 'gte', 'lt', 'lte'].includes(operator) ? operator : 'eq'
}

function thresholdOf({ operator, value, minValue, maxValue }: TaskCondition): unknown {
  if (operator === 'between') return [minValue, maxValue]
  return operator === 'eq_true' ? true : operator === 'eq_false' ? false : value
}

const asNumber = (value: unknown) =>
  typeof value === 'string' && value.trim() && Number.isFinite(Number(value)) ? Number(value) : value
const selected = ({ device, deviceName }: TaskDevice) => [{ value: device, name: deviceName || '设备' }]

/** Everything of a rule that follows from what sets the task off. */
function triggerPart(
  { triggerType, triggerTime, repeat, condition }: SceneTaskRecord,
  productId: string,
  modelOf: ModelOf,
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
  const watched = propertyOf(modelOf(condition.productId), param)
  const limit = thresholdOf(condition)
  const value = Array.isArray(limit) ? limit.map((one) => toDeviceValue(watched, one)) : toDeviceValue(watched, limit)
  const term = { column: param, termType, value, type: 'and', options: [], terms: [] }
  const test = { column: param, value: { source: 'manual', value }, type: 'and', termType, options: [], terms: [] }
  const shown = [paramName || param, termType, { ...(Array.isArray(value) ? value : [value]) }, 'and']
  return {
    terms: triggerMode === 'reportProperty' && param ? [term] : null,
    when: param ? [{ type: 'and', termType, options: [], terms: [test] }] : [],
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
        when: [{ terms: [{ terms: [shown] }], branchName: '条件', executeAnyway: true, groupIndex: 1 }],
      }),
    },
    trigger: {
      type: 'device',
      typeName: '设备触发',
      device: {
        productId: condition.productId || productId,
        selector: 'fixed',
        selectorValues: selected(condition),
        source: 'fixed',
        operation: { operator: triggerMode },
      },
      timer: null,
      configuration: null,
    },
  }
}

function orderOf({ actionType, propertyId, functionId, functionInputs }: TaskAction, value: unknown) {
  if (actionType === 'property') {
    const properties = { [propertyId]: { value: asNumber(value), source: 'fixed' } }
    return { messageType: 'WRITE_PROPERTY', properties, inputs: [] }
  }
  if (actionType !== 'function') return {}
  const inputs = Object.entries(functionInputs)
    .filter(([, input]) => !isEmpty(input))
    .map(([name, input]) => ({ name, value: { source: 'fixed', upperKey: 1, value: asNumber(input) } }))
  return { messageType: 'INVOKE_FUNCTION', functionId, inputs }
}

function actionPart({ name, action }: SceneTaskRecord, sceneName: string, target: TaskDevice, modelOf: ModelOf) {
  const { productId } = target
  const { propertyId, functionId, value } = action
  const written = toDeviceValue(propertyOf(modelOf(productId), propertyId), value)
  const selectorValues = selected(target)
  return {
    executor: 'device',
    device: {
      source: 'fixed',
      upperKey: '',
      selector: 'fixed',
      selectorValues,
      productId,
      message: orderOf(action, written),
    },
    terms: null,
    configuration: null,
    options: {
      selector: 'fixed',
      triggerName: name || sceneName || '智能场景',
      productName: selectorValues[0].name,
      name: [selectorValues[0].name],
      propertiesName: labelOfAction(action, modelOf(productId)) || propertyId || functionId || '属性',
      propertiesValue: isEmpty(value) ? 0 : value,
      otherColumns: [],
      columnMap: {},
      type: '设置',
      columns: [],
    },
  }
}

/** Begins the description of a task to which the user gave none. */
const AUTOMATIC = '场景动作由智能宠物平台自动创建:'

/** What a rule is about, whatever the devices are called. */
const triggerSense = ({ triggerType, triggerTime, repeat, condition }: SceneTaskRecord) => {
  if (triggerType === 'time') return JSON.stringify([triggerTime, repeat])
  const { device, triggerMode, param, operator } = condition
  return triggerType + JSON.stringify([device, triggerMode, param, operator, thresholdOf(condition)])
}
const actionSense = ({ action }: SceneTaskRecord) => {
  const { device, actionType, propertyId, functionId, value, functionInputs } = action
  return JSON.stringify([device, actionType, propertyId, functionId, value, functionInputs])
}

/** The rule to store for a task of a scene. */
export function convertTaskToSceneRule(
  task: SceneTaskRecord,
  scene: { id?: number | string | null; name?: string },
  modelOf: ModelOf,
): SceneRule {
  const { condition, action, stored, triggerType } = task
  const target = action.device ? action : condition
  const sceneName = scene.name ?? ''
  const { terms, when, options, trigger } = triggerPart(task, target.productId, modelOf)
  const order = actionPart(task, sceneName, target, modelOf)
  const told = task.description || stored?.rule.description || AUTOMATIC
  const rule: SceneRule = {
    id: String(scene.id ?? ''),
    name: sceneName || '场景规则',
    terms,
    parallel: false,
    branches: target.device ? [branchOf(when, order)] : [],
    options: options as SceneRule['options'],
    description: told.startsWith(AUTOMATIC) ? AUTOMATIC + (task.name || sceneName || '未命名') : told,
    trigger,
    triggerType,
  }
  if (!stored) return rule

  const isTriggerKept = stored.trigger === triggerSense(task)
  const isActionKept = stored.action === actionSense(task)
  // The task may be what a screen watches, which structuredClone refuses.
  const before: SceneRule = JSON.parse(JSON.stringify(stored.rule))
  const { id, name, description } = rule
  const kept = { ...rule, branches: [], ...before, id, name, description }
  const [branch] = kept.branches
  if (branch) kept.branches[0] = { ...branchOf(when, order), ...branch }
  if (!isTriggerKept) {
    Object.assign(kept, { terms, options, trigger, triggerType })
    if (branch) kept.branches[0].when = when
  }
  const actions = actionsOf(kept)
  if (!isActionKept && actions) actions[0] = order
  else if (!isActionKept) kept.branches = rule.branches!
  else if (actions?.[0].options) actions[0].options.triggerName = order.options.triggerName

  // A template may leave the device open in several orders; the user chooses it once.
  const groups = [...kept.branches.flatMap((one) => one.then ?? []), kept]
  for (const { device } of groups.flatMap((group) => group.actions ?? [])) {
    const isOpen = device && isPlaceholder(readDevice(device))
    if (isOpen && !isPlaceholder(target)) {
      Object.assign(device, { selectorValues: selected(target), productId: target.productId })
    }
  }
  return kept
}

const branchOf = (when: RuleTerm[], action: RuleAction) => ({
  when,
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

// ---- Reading -----------------------------------------------------------------------------------------------------

/** Values stand plain in some rules and wrapped in others. */
const unwrap = (value: unknown) =>
  value && typeof value === 'object' && 'value' in value ? (value as { value: unknown }).value : value

/** The actions of a rule, of which the app shows the first. */
function actionsOf(rule: SceneRule): RuleAction[] | undefined {
  const [first, second] = rule.branches?.[0]?.then ?? []
  const places = [first?.parallel ? first : undefined, second, rule, first]
  return places.find((group) => group?.actions?.length)?.actions
}

function readDevice(device: RuleDevice, selection = device.selectorValues?.[0]): TaskDevice {
  return {
    device: String(selection?.value ?? ''),
    deviceName: selection?.name ?? '',
    productId: String(device.productId ?? ''),
  }
}

function readThreshold(term: RuleTerm | undefined, property: ThingProperty | undefined): Partial<TaskCondition> {
  const isSwitch = isBoolean(property)
  if (!term) return isSwitch ? { operator: 'eq_true', value: true } : {}
  const value = unwrap(term.value)
  if (term.termType === 'btw' && Array.isArray(value)) {
    const [minValue, maxValue] = value.map((one) => fromDeviceValue(property, one))
    return { operator: 'between', value, minValue, maxValue }
  }
  const isOn = value === true || (isSwitch && ['true', '1', ''].includes(String(value ?? '')))
  const isOff = value === false || (isSwitch && ['false', '0'].includes(String(value)))
  if (term.termType === 'eq' && isOn) return { operator: 'eq_true', value: true }
  if (term.termType === 'eq' && isOff) return { operator: 'eq_false', value: false }
  return { operator: (term.termType ?? 'eq') as TaskCondition['operator'], value: fromDeviceValue(property, value) }
}

function readTrigger(task: SceneTaskRecord, rule: SceneRule, modelOf: ModelOf): void {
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
  const watched = readDevice(device, device.selectorValues?.[0] ?? rule.options?.trigger?.selectorValues?.[0])
  const column = term?.column ?? device.operation?.readProperties?.[0] ?? ''
  const param = column.replace(/^properties\./, '').replace(/\.last$/, '')
  const property = propertyOf(modelOf(watched.productId), param)
  const shownName = rule.options?.when?.[0]?.terms?.[0]?.terms?.[0]?.[0]
  task.triggerType = 'condition'
  Object.assign(task.condition, watched, {
    triggerMode,
    param,
    paramName: property?.name ?? shownName ?? param,
    ...readThreshold(term, property),
  })
}

function readAction(task: SceneTaskRecord, rule: SceneRule, modelOf: ModelOf): void {
  const order = actionsOf(rule)?.[0]
  if (!order?.device) return
  const { message } = order.device
  Object.assign(task.action, readDevice(order.device), { typeName: order.options?.propertiesName ?? '' })

  const [written] = Object.entries(message?.properties ?? {})
  if (message?.messageType === 'WRITE_PROPERTY' && written) {
    const [propertyId, value] = written
    const property = propertyOf(modelOf(task.action.productId), propertyId)
    Object.assign(task.action, { actionType: 'property', propertyId, value: fromDeviceValue(property, unwrap(value)) })
  }
  if (message?.messageType === 'INVOKE_FUNCTION') {
    const inputs = (message.inputs ?? []).filter((input) => input.name && !isEmpty(input.value))
    task.action.actionType = 'function'
    task.action.functionId = message.functionId ?? ''
    task.action.functionInputs = Object.fromEntries(inputs.map(({ name, value }) => [name, unwrap(value)]))
  }
}

/** Reads a stored rule, given as JSON text or as a record. Whatever cannot be read leaves the task without it. */
export function convertConfigToTask(
  config: unknown,
  { id, name, description }: Pick<SceneTaskRecord, 'id' | 'name' | 'description'>,
  modelOf: ModelOf,
): SceneTaskRecord {
  const task: SceneTaskRecord = { ...newTask(), id, name, description, triggerType: 'manual' }
  try {
    const rule = (typeof config === 'string' ? JSON.parse(config) : config) as SceneRule | null
    if (!rule || typeof rule !== 'object') return task
    readTrigger(task, rule, modelOf)
    readAction(task, rule, modelOf)
    task.stored = { rule, trigger: triggerSense(task), action: actionSense(task) }
  } catch (failure) {
    log('warn', 'data/scene-rule', '场景规则解析失败:', id, failure)
  }
  return task
}
