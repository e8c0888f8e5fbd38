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
import { getChoiceLabel } from './missing'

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

/** A light's six favourites; some lights add the white as a last byte, which shows where there is any red. */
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
  /** What the device of a side can do; undefined when that cannot be told, which the user then knows. */
  loadModelOrShowError: (side: TaskDevice) => Promise<ThingModel | undefined>
  changeAction: (changes: Partial<TaskAction>) => void
}

/** The lists from which the rows of the task editor are filled. One is open at a time. */
export function useTaskPickers({
  task,
  devices,
  conditionProperty,
  actionOption,
  loadModelOrShowError,
  changeAction,
}: TaskPickersOptions) {
  const { condition, action } = task
  const picker = shallowRef<Picker | null>(null)
  /** The light's favourites, while one of them is to be chosen. */
  const favorites = shallowRef<readonly string[] | null>(null)
  let isDisposed = false
  onScopeDispose(() => (isDisposed = true))

  function openPicker(title: string, rows: PickerRow[], options: Partial<Picker> = {}): void {
    if (isDisposed) return
    vibrateShort()
    picker.value = { title, rows, empty: '暂无选项', ...options }
  }

  function openOptionPicker<Option extends { name: string }>(
    title: string,
    choices: readonly Option[],
    isChosen: (option: Option) => boolean,
    applyOption: (option: Option) => void,
    pickerOptions?: Partial<Picker>,
  ): void {
    const choose = (one: Option) => {
      vibrateShort()
      applyOption(one)
      picker.value = null
    }
    const rows = choices.map((one) => ({ name: one.name, isChosen: isChosen(one), chooseOption: () => choose(one) }))
    openPicker(title, rows, pickerOptions)
  }

  /** Another product can do other things. */
  const openDevicePicker = (title: string, side: TaskDevice, onProductChange: () => void) =>
    openOptionPicker(
      title,
      devices.map((device) => ({ name: device.name || device.productName, taskDevice: toTaskDevice(device) })),
      (one) => one.taskDevice.device === side.device,
      (one) => {
        if (one.taskDevice.productId !== side.productId) onProductChange()
        Object.assign(side, one.taskDevice)
        replacePlaceholderDevices([task], devices)
      },
      { empty: '空间暂无可选设备' },
    )

  // ---- What sets the task off ----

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
    const model = await loadModelOrShowError(condition)
    if (!model) return
    openOptionPicker(
      '选择监测参数',
      getConditionParamsFromMetadata(model),
      ({ value }) => value === condition.param,
      ({ value, name, choices }) => {
        const first = choices && { operator: 'eq', value: choices[0]?.value ?? '' }
        Object.assign(condition, EMPTY_CONDITION, { param: value, paramName: name }, first)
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

  // ---- What is done then ----

  const openActionDevicePicker = () => openDevicePicker('选择控制设备', action, () => changeAction(EMPTY_ACTION))

  /** First the categories, then what is in one. */
  async function openActionTypePicker(): Promise<void> {
    const model = await loadModelOrShowError(action)
    if (!model) return
    const chosenKey = actionOption.value?.key
    const showOptions = (category: string, options: ActionOption[]) =>
      openOptionPicker(category, options, ({ key }) => key === chosenKey, applyActionOption, { back: showCategories })
    const showCategories = () => openPicker('选择操作', categories)
    const categories = categorizedOptions(getActionTypesFromMetadata(model)).map(([name, options]) => ({
      name,
      count: options.length,
      choose: () => showOptions(name, options),
    }))
    showCategories()
  }

  const applyActionOption = ({ name, property, thingFunction, value = '' }: ActionOption) =>
    changeAction({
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
      getChoiceLabel(actionOption.value!),
      choices,
      ({ value }) => String(value) === String(action.value),
      ({ value }) => changeAction({ value }),
    )
  }

  async function openFavoriteColorSelector(): Promise<void> {
    const { device } = action
    const isOutdated = () => isDisposed || device !== action.device
    try {
      const { data } = await getLatestProperties(device)
      if (isOutdated()) return
      const colours = parseFavoriteColours(data?.find((one) => one.property === 'favorite_color_array')?.value)
      if (colours) favorites.value = colours
      else showToast({ title: '未获取到收藏颜色' })
    } catch (failure) {
      log('warn', 'space-detail/scenes', '获取收藏颜色失败:', device, failure)
      if (!isOutdated()) showToast({ title: '获取收藏颜色失败' })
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
