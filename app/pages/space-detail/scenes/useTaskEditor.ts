import { computed, onScopeDispose, shallowReactive, shallowRef } from 'vue'
import { useForm } from '../../../composables/useForm'
import { numberToHex } from '../../../data/colours'
import { getLatestProperties, type DeviceRecord } from '../../../data/device'
import {
  categorizedOptions,
  choicesOfParam,
  chosenName,
  getActionTypesFromMetadata,
  getConditionParamsFromMetadata,
  operatorsFor,
  optionOfAction,
  propertyOf,
  type ActionOption,
  type ModelOf,
} from '../../../data/scene-catalogue'
import {
  isPlaceholder,
  newTask,
  type SceneTaskRecord,
  type TaskCondition,
  type TaskDevice,
} from '../../../data/scene-rule'
import { loadThingModel, type ThingLists } from '../../../data/thing-model'
import { formatHourMinute } from '../../../data/time-labels'
import { log } from '../../../shell/log'
import { vibrateShort } from '../../../shell/system'
import { warn } from './feedback'
import { choiceLabel, isPercentage, limitPercent, whatIsMissing } from './missing'

/** A list to choose from; a row may lead to another list. */
export interface Picker {
  title: string
  rows: PickerRow[]
  /** What stands in place of no rows. */
  empty: string
  back?: () => void
}
interface PickerRow {
  name: string
  /** Leads on to so many more. */
  count?: number
  isChosen?: boolean
  choose: () => void
}

export const TRIGGER_MODES = [
  { value: 'reportProperty', name: '属性上报' },
  { value: 'online', name: '设备上线' },
  { value: 'offline', name: '设备离线' },
] as const

/** A light's six favourites; some lights add the white as a last byte. */
function favouriteColours(value: unknown): string[] | null {
  if (!Array.isArray(value) || value.length !== 6) return null
  return value.map((colour) => {
    if (!Number.isInteger(colour) || colour < 0) return '#FFFFFF'
    return numberToHex(colour > 0xffffff ? colour >>> 8 : colour)
  })
}

const NOTHING_WATCHED = { param: '', paramName: '', operator: '', value: '', minValue: '', maxValue: '' }

const copyOf = <T>(record: T): T => JSON.parse(JSON.stringify(record))

const toSide = ({ id, name, productName, productId }: DeviceRecord): TaskDevice => ({
  device: String(id),
  deviceName: name || productName,
  productId: String(productId ?? ''),
})

/** The task to begin with, its devices named as they are called now. */
function startWith(given: SceneTaskRecord | null, devices: readonly DeviceRecord[]): SceneTaskRecord {
  const task = copyOf(given ?? newTask(formatHourMinute(Date.now())))
  if (!given && devices.length === 1) Object.assign(task.action, toSide(devices[0]))
  for (const side of [task.condition, task.action]) {
    const known = devices.find((one) => String(one.id) === side.device)
    if (known) Object.assign(side, toSide(known))
    else if (side === task.condition && side.device && !isPlaceholder(side) && task.triggerType === 'condition') {
      Object.assign(side, NOTHING_WATCHED, { device: '', deviceName: '', productId: '' })
      warn('监测设备已失效，请重新选择')
    }
  }
  return task
}

interface Needs {
  /** The task to change; null begins a new one. */
  given: SceneTaskRecord | null
  devices: readonly DeviceRecord[]
  /** The name under which a new task is kept until it is finished. */
  draft: string
  /** Takes the finished task; true once it is safe. */
  confirm: (task: SceneTaskRecord) => Promise<boolean>
}

/** One task while the user puts it together. It belongs to one opening of the editor and ends with it. */
export function useTaskEditor({ given, devices, draft, confirm }: Needs) {
  const form = useForm({
    start: startWith(given, devices),
    draft: given ? undefined : draft,
    async send(finished): Promise<boolean> {
      const missing = whatIsMissing(finished, modelOf)
      if (missing) warn(missing)
      return !missing && confirm(copyOf(finished))
    },
  })
  const task = form.values
  const { condition, action } = task
  const picker = shallowRef<Picker | null>(null)
  const favorites = shallowRef<readonly string[] | null>(null)
  let isOver = false
  onScopeDispose(() => (isOver = true))

  // ---- What the devices can do ----

  const models = shallowReactive(new Map<string, ThingLists | null>())
  const modelOf: ModelOf = (productId) => models.get(productId)

  async function loadModel({ productId }: TaskDevice): Promise<void> {
    if (!productId || models.get(productId)) return
    try {
      models.set(productId, await loadThingModel(productId))
    } catch (failure) {
      log('warn', 'space-detail/scenes', '获取物模型失败:', productId, failure)
    }
  }

  const watched = computed(() => propertyOf(modelOf(condition.productId), condition.param))
  /** The choice that the condition waits for; undefined when it is no choice. */
  const watchedChoice = computed(() => {
    const choices = watched.value && choicesOfParam(watched.value)
    return choices && (choices.find((one) => String(one.value) === String(condition.value))?.name ?? '')
  })
  const option = computed(() => optionOfAction(action, modelOf(action.productId)))

  void loadModel(condition)
  void loadModel(action)

  // ---- The name follows the action until the user gives another ----

  function automaticName(): string {
    const chosen = option.value?.asks === 'value' ? action.value : chosenName(action, option.value)
    const words = [option.value?.name, option.value?.asks !== 'nothing' && chosen]
    return words.filter(Boolean).join(' - ').slice(0, 30)
  }
  function changeAction(change: () => void): void {
    const isAutomatic = !task.name.trim() || task.name === automaticName()
    change()
    if (isAutomatic) task.name = automaticName()
  }

  // ---- Lists to choose from ----

  function open(title: string, rows: PickerRow[], more: Partial<Picker> = {}): void {
    if (isOver) return
    vibrateShort()
    picker.value = { title, rows, empty: '暂无选项', ...more }
  }
  function closeOptionPicker(): void {
    picker.value = null
  }

  function pick<T extends { name: string }>(
    title: string,
    options: readonly T[],
    isChosen: (one: T) => boolean,
    choose: (one: T) => void,
    more?: Partial<Picker>,
  ): void {
    const take = (one: T) => {
      vibrateShort()
      choose(one)
      closeOptionPicker()
    }
    const rows = options.map((one) => ({ name: one.name, isChosen: isChosen(one), choose: () => take(one) }))
    open(title, rows, more)
  }

  const pickDevice = (title: string, side: TaskDevice, whenOther: () => void) =>
    pick(
      title,
      devices.map((device) => ({ name: device.name || device.productName, device })),
      (one) => String(one.device.id) === side.device,
      ({ device }) => {
        const chosen = toSide(device)
        if (chosen.productId !== side.productId) whenOther()
        Object.assign(side, chosen)
        void loadModel(side)
      },
      { empty: '空间暂无可选设备' },
    )

  const openConditionDevicePicker = () =>
    pickDevice('选择监测设备', condition, () => void Object.assign(condition, NOTHING_WATCHED))

  const openConditionTriggerModePicker = () =>
    pick(
      '选择触发方式',
      TRIGGER_MODES,
      ({ value }) => value === condition.triggerMode,
      ({ value }) => (condition.triggerMode = value),
    )

  async function openConditionParamPicker(): Promise<void> {
    const { device } = condition
    await loadModel(condition)
    if (device !== condition.device) return
    const model = modelOf(condition.productId)
    pick(
      '选择监测参数',
      model ? getConditionParamsFromMetadata(model) : [],
      ({ value }) => value === condition.param,
      ({ value, name, choices }) => {
        const first = choices && { operator: 'eq', value: choices[0]?.value ?? '' }
        Object.assign(condition, NOTHING_WATCHED, { param: value, paramName: name }, first)
      },
    )
  }

  function openConditionOperatorPicker(): void {
    const operators = operatorsFor(watched.value)
    // A percentage is compared for equality unless the user asks once more.
    const isSettled = operators.length === 1 || (isPercentage(watched.value) && !condition.operator)
    if (isSettled) {
      vibrateShort()
      condition.operator = 'eq'
      return
    }
    pick(
      '选择触发条件',
      operators,
      ({ value }) => value === condition.operator,
      ({ value }) => (condition.operator = value as TaskCondition['operator']),
    )
  }

  const openConditionEnumPicker = () =>
    pick(
      '选择值',
      (watched.value && choicesOfParam(watched.value)) ?? [],
      ({ value }) => String(value) === String(condition.value),
      ({ value }) => (condition.value = value),
    )

  const openActionDevicePicker = () =>
    pickDevice('选择控制设备', action, () => {
      const nothing = { actionType: '', propertyId: '', functionId: '', value: '', functionInputs: {}, typeName: '' }
      changeAction(() => Object.assign(action, nothing))
    })

  /** First the categories, then what is in one. */
  async function openActionTypePicker(): Promise<void> {
    const { device } = action
    await loadModel(action)
    if (device !== action.device) return
    const model = modelOf(action.productId)
    const categories = categorizedOptions(model ? getActionTypesFromMetadata(model) : [])
    const showCategories = () =>
      open(
        '选择操作',
        categories.map(([name, options]) => ({
          name,
          count: options.length,
          choose: () => showOptions(name, options),
        })),
      )
    const showOptions = (category: string, options: ActionOption[]) =>
      pick(category, options, ({ key }) => key === option.value?.key, chooseAction, { back: showCategories })
    showCategories()
  }

  function chooseAction({ name, property, task: called, value = '' }: ActionOption): void {
    changeAction(() =>
      Object.assign(action, {
        actionType: called ? 'function' : 'property',
        propertyId: property?.id ?? '',
        functionId: called?.id ?? '',
        value,
        functionInputs: Object.fromEntries(called?.inputs?.map(({ id }) => [id, '']) ?? []),
        typeName: name,
      }),
    )
  }

  const setActionValue = (value: unknown) => changeAction(() => (action.value = value))

  async function openEffectPicker(): Promise<void> {
    if (option.value?.asks === 'favourite') return openFavoriteColorSelector()
    pick(
      choiceLabel(option.value!),
      option.value!.choices!,
      ({ value }) => String(value) === String(action.value),
      ({ value }) => setActionValue(value),
    )
  }

  async function openFavoriteColorSelector(): Promise<void> {
    const { device } = action
    try {
      const { data } = await getLatestProperties(device)
      if (isOver || device !== action.device) return
      const colours = favouriteColours(data?.find((one) => one.property === 'favorite_color_array')?.value)
      if (colours) favorites.value = colours
      else warn('未获取到收藏颜色')
    } catch (failure) {
      log('warn', 'space-detail/scenes', '获取收藏颜色失败:', device, failure)
      if (!isOver) warn('获取收藏颜色失败')
    }
  }

  function chooseFavorite(index: number): void {
    setActionValue(index)
    favorites.value = null
  }

  // ---- What the user types ----

  function typeActionValue(typed: string): string {
    setActionValue(isPercentage(option.value?.property) ? limitPercent(typed) : typed)
    return String(action.value)
  }
  function typeThreshold(typed: string): string {
    condition.value = isPercentage(watched.value) ? limitPercent(typed) : typed
    return String(condition.value)
  }
  /** Once the user has left the field of a function's input. */
  function checkInput(id: string): void {
    const type = option.value?.task?.inputs?.find((one) => one.id === id)?.valueType?.type
    const typed = action.functionInputs[id]
    if (type !== 'int' || typed === '') return
    const number = parseFloat(String(typed))
    if (Number.isNaN(number)) action.functionInputs[id] = ''
    else if (action.functionId === 'execute_feeding') {
      action.functionInputs[id] = String(Math.min(10, Math.max(1, number)))
    }
  }

  return {
    ...form,
    isEdit: !!given,
    task,
    picker,
    favorites,
    modelOf,
    watched,
    watchedChoice,
    option,
    closeOptionPicker,
    openConditionDevicePicker,
    openConditionTriggerModePicker,
    openConditionParamPicker,
    openConditionOperatorPicker,
    openConditionEnumPicker,
    openActionDevicePicker,
    openActionTypePicker,
    openEffectPicker,
    chooseFavorite,
    setActionValue,
    typeActionValue,
    typeThreshold,
    checkInput,
  }
}
