import { onScopeDispose, shallowRef, type ComputedRef } from 'vue'
import { numberToHex } from '../../../data/general/colours'
import { getLatestProperties, type DeviceRecord, type ThingProperty } from '../../../data/devices/device'
import {
  categorizedOptions,
  findPropertyChoices,
  getActionTypesFromMetadata,
  getConditionParamsFromMetadata,
  getOperatorChoices,
  type ActionOption,
} from '../../../data/devices/scene-options'
import {
  replacePlaceholderDevices,
  EMPTY_ACTION,
  EMPTY_CONDITION,
  toTaskDevice,
  type SceneTaskRecord,
  type TaskAction,
  type TaskCondition,
  type TaskDevice,
} from '../../../data/devices/scene-task'
import type { ThingModel } from '../../../data/devices/thing-model'
import { log } from '../../../shell/log'
import { showToast } from '../../../shell/overlays'
import { vibrateShort } from '../../../shell/system'
import { getValuePickerTitle } from './task-description'

/** A list from which the user selects a row. A row can open another list. */
export interface Picker {
  title: string
  rows: PickerRow[]
  /** Text that is shown if there are no rows. */
  empty: string
  /** Returns to the previous list. */
  back?: () => void
}
interface PickerRow {
  name: string
  /** Number of rows in the list that this row opens. Undefined if it opens none. */
  count?: number
  isChosen?: boolean
  selectRow: () => void
}

export const TRIGGER_MODES = [
  { value: 'reportProperty', name: '属性上报' },
  { value: 'online', name: '设备上线' },
  { value: 'offline', name: '设备离线' },
] as const

/**
 * Converts the six favourite colours of a light into text, such as "#FF0000". Returns null if the value is invalid.
 * Some lights report RRGGBBWW instead of RRGGBB. That is recognised by a number that is too large for three bytes.
 */
function parseFavoriteColours(value: unknown): string[] | null {
  if (!Array.isArray(value) || value.length !== 6) return null
  const hasWhite = value.some((colour) => colour > 0xffffff)
  return value.map((colour) => {
    if (!Number.isInteger(colour) || colour < 0) return '#FFFFFF'
    return numberToHex(hasWhite ? colour >>> 8 : colour)
  })
}

interface TaskPickersOptions {
  task: SceneTaskRecord
  devices: readonly DeviceRecord[]
  conditionProperty: ComputedRef<ThingProperty | undefined>
  actionOption: ComputedRef<ActionOption | undefined>
  /** Returns the thing model of a task's device. If it can't be loaded, shows an error and returns undefined. */
  loadThingModelOrShowError: (taskDevice: TaskDevice) => Promise<ThingModel | undefined>
  changeTaskAction: (changes: Partial<TaskAction>) => void
}

/** Opens the lists in which the user selects values for the task editor. Only one list is open at a time. */
export function useTaskPickers({
  task,
  devices,
  conditionProperty,
  actionOption,
  loadThingModelOrShowError,
  changeTaskAction,
}: TaskPickersOptions) {
  const { condition, action } = task
  const picker = shallowRef<Picker | null>(null)
  /** The favourite colours of the light while the user selects one of them, otherwise null. */
  const favorites = shallowRef<readonly string[] | null>(null)
  let isDisposed = false
  onScopeDispose(() => (isDisposed = true))

  function openPickerSheet(title: string, rows: PickerRow[], options: Partial<Picker> = {}): void {
    if (isDisposed) return
    vibrateShort()
    picker.value = { title, rows, empty: '暂无选项', ...options }
  }

  /** Opens a list of options. The list closes when the user selects one. */
  function openOptionPicker<Option extends { name: string }>(
    title: string,
    choices: readonly Option[],
    isChosen: (option: Option) => boolean,
    applyOption: (option: Option) => void,
    pickerOptions?: Partial<Picker>,
  ): void {
    const applyOptionAndClose = (option: Option) => {
      vibrateShort()
      applyOption(option)
      picker.value = null
    }
    const rows = choices.map((option) => ({
      name: option.name,
      isChosen: isChosen(option),
      selectRow: () => applyOptionAndClose(option),
    }))
    openPickerSheet(title, rows, pickerOptions)
  }

  /** Lets the user select a device. `resetProductValues` resets values that don't exist for another product. */
  const openDevicePicker = (title: string, taskDevice: TaskDevice, resetProductValues: () => void) =>
    openOptionPicker(
      title,
      devices.map((device) => ({ name: device.name || device.productName, newDevice: toTaskDevice(device) })),
      (option) => option.newDevice.device === taskDevice.device,
      (option) => {
        if (option.newDevice.productId !== taskDevice.productId) resetProductValues()
        Object.assign(taskDevice, option.newDevice)
        replacePlaceholderDevices([task], devices)
      },
      { empty: '空间暂无可选设备' },
    )

  // ---- Condition ----

  const openConditionDevicePicker = () =>
    openDevicePicker('选择监测设备', condition, () => Object.assign(condition, EMPTY_CONDITION))

  const openConditionTriggerModePicker = () =>
    openOptionPicker(
      '选择触发方式',
      TRIGGER_MODES,
      ({ value }) => value === condition.triggerMode,
      ({ value }) => (condition.triggerMode = value),
    )

  async function openConditionParamPicker(): Promise<void> {
    const model = await loadThingModelOrShowError(condition)
    if (!model) return
    openOptionPicker(
      '选择监测参数',
      getConditionParamsFromMetadata(model),
      ({ value }) => value === condition.param,
      ({ value, name, choices }) => {
        const firstChoice = choices && { operator: 'eq', value: choices[0]?.value ?? '' }
        Object.assign(condition, EMPTY_CONDITION, { param: value, paramName: name }, firstChoice)
      },
    )
  }

  function openConditionOperatorPicker(): void {
    const operators = getOperatorChoices(conditionProperty.value)
    if (operators.length === 1) {
      vibrateShort()
      condition.operator = 'eq'
      return
    }
    openOptionPicker(
      '选择触发条件',
      operators,
      ({ value }) => value === condition.operator,
      ({ value }) => (condition.operator = value as TaskCondition['operator']),
    )
  }

  function openConditionEnumPicker(): void {
    const choices = conditionProperty.value && findPropertyChoices(conditionProperty.value)
    if (!choices?.length) return showToast({ title: '暂无可选值' })
    openOptionPicker(
      '选择值',
      choices,
      ({ value }) => String(value) === String(condition.value),
      ({ value }) => (condition.value = value),
    )
  }

  // ---- Action ----

  const openActionDevicePicker = () => openDevicePicker('选择控制设备', action, () => changeTaskAction(EMPTY_ACTION))

  /** Opens a list of categories. Each category opens the list of its actions. */
  async function openActionTypePicker(): Promise<void> {
    const model = await loadThingModelOrShowError(action)
    if (!model) return
    const chosenKey = actionOption.value?.key
    const isChosenAction = ({ key }: ActionOption) => key === chosenKey
    const openActionsOfCategory = (category: string, options: ActionOption[]) =>
      openOptionPicker(category, options, isChosenAction, selectActionOption, { back: openCategoryList })
    const openCategoryList = () => openPickerSheet('选择操作', categories)
    const categories = categorizedOptions(getActionTypesFromMetadata(model)).map(([name, options]) => ({
      name,
      count: options.length,
      selectRow: () => openActionsOfCategory(name, options),
    }))
    openCategoryList()
  }

  const selectActionOption = ({ name, property, thingFunction, value = '' }: ActionOption) =>
    changeTaskAction({
      actionType: thingFunction ? 'function' : 'property',
      propertyId: property?.id ?? '',
      functionId: thingFunction?.id ?? '',
      value,
      functionInputs: Object.fromEntries(thingFunction?.inputs?.map(({ id }) => [id, '']) ?? []),
      typeName: name,
    })

  function openEffectPicker(): void {
    const { requiredInput, choices = [] } = actionOption.value!
    if (requiredInput === 'favourite') return void openFavoriteColorSelector()
    openOptionPicker(
      getValuePickerTitle(actionOption.value!),
      choices,
      ({ value }) => String(value) === String(action.value),
      ({ value }) => changeTaskAction({ value }),
    )
  }

  async function openFavoriteColorSelector(): Promise<void> {
    const { device } = action
    const isReplyOutdated = () => isDisposed || device !== action.device
    try {
      const { data } = await getLatestProperties(device)
      if (isReplyOutdated()) return
      const colours = parseFavoriteColours(data?.find((entry) => entry.property === 'favorite_color_array')?.value)
      if (colours) favorites.value = colours
      else showToast({ title: '未获取到收藏颜色' })
    } catch (failure) {
      log('warn', 'space-detail/scenes', '获取收藏颜色失败:', device, failure)
      if (!isReplyOutdated()) showToast({ title: '获取收藏颜色失败' })
    }
  }

  return {
    picker,
    favorites,
    openConditionDevicePicker,
    openConditionTriggerModePicker,
    openConditionParamPicker,
    openConditionOperatorPicker,
    openConditionEnumPicker,
    openActionDevicePicker,
    openActionTypePicker,
    openEffectPicker,
  }
}
