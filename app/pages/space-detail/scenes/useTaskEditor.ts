import { computed, watch } from 'vue'
import { useForm } from '../../../composables/useForm'
import type { DeviceRecord } from '../../../data/devices/device'
import {
  findPropertyChoices,
  formatChosenValue,
  findActionOption,
  findProperty,
} from '../../../data/devices/scene-options'
import {
  isPlaceholderDevice,
  createEmptyTask,
  EMPTY_CONDITION,
  toTaskDevice,
  type SceneTaskRecord,
  type TaskAction,
  type TaskDevice,
} from '../../../data/devices/scene-task'
import { findCachedThingModel, loadThingModel, type ThingModel } from '../../../data/devices/thing-model'
import { truncateText } from '../../../data/general/characters'
import { toBackendTime } from '../../../data/general/backend-time-zone'
import { formatHourMinute } from '../../../data/general/time-labels'
import { showLoading, showToast } from '../../../shell/overlays'
import { log } from '../../../shell/log'
import { deepCopy } from '../deep-copy'
import { getTaskError } from './task-errors'
import { useTaskPickers } from './useTaskPickers'

export const MAX_NAME_LENGTH = 30

/**
 * Creates the task with which the editor starts: a copy of the saved task with the current names of its devices, or an
 * empty task.
 */
function createInitialTask(savedTask: SceneTaskRecord | null, devices: readonly DeviceRecord[]): SceneTaskRecord {
  const task = deepCopy(savedTask ?? createEmptyTask(formatHourMinute(toBackendTime())))
  const { condition, action } = task
  if (!savedTask && devices.length === 1)
    for (const taskDevice of [condition, action]) Object.assign(taskDevice, toTaskDevice(devices[0]))
  const findDevice = (taskDevice: TaskDevice) => devices.find((device) => String(device.id) === taskDevice.device)
  for (const taskDevice of [condition, action]) {
    const device = findDevice(taskDevice)
    if (device) Object.assign(taskDevice, toTaskDevice(device))
  }
  if (
    task.triggerType === 'condition' &&
    condition.device &&
    !findDevice(condition) &&
    !isPlaceholderDevice(condition)
  ) {
    Object.assign(condition, EMPTY_CONDITION, { device: '', deviceName: '', productId: '' })
    showToast({ title: '监测设备已失效，请重新选择' })
  }
  return task
}

interface TaskEditorOptions {
  /** The task to edit, or null to create one. */
  savedTask: SceneTaskRecord | null
  devices: readonly DeviceRecord[]
  /**
   * Name under which the draft of the task is stored. Undefined for a task in the list of a new scene, because the
   * draft of the scene contains it.
   */
  draftName?: string
  /** Saves the finished task or adds it to its scene. Resolves to true if that succeeded. */
  saveTask: (task: SceneTaskRecord) => Promise<boolean>
}

/** Holds a task while the user edits it. Create a new instance each time the editor is opened. */
export function useTaskEditor({ savedTask, devices, draftName, saveTask }: TaskEditorOptions) {
  const initialValues = createInitialTask(savedTask, devices)
  const initialJson = JSON.stringify(initialValues)
  const form = useForm({
    initialValues,
    draftName,
    send: checkAndSaveTask,
  })
  const task = form.values
  const { condition, action } = task

  async function checkAndSaveTask(editedTask: SceneTaskRecord): Promise<boolean> {
    const taskError = getTaskError(editedTask, findCachedThingModel)
    if (taskError) showToast({ title: taskError })
    if (taskError) return false
    const taskCopy = deepCopy(editedTask)
    const isSaved = await saveTask(taskCopy)
    // If saving failed halfway, the task may already exist on the backend. The next attempt must not create another.
    if (!isSaved) Object.assign(editedTask, { id: taskCopy.id, isUnbound: taskCopy.isUnbound })
    return isSaved
  }

  // ---- Thing models ----

  async function tryLoadThingModel(productId: string): Promise<void> {
    try {
      if (productId) await loadThingModel(productId)
    } catch (failure) {
      log('warn', 'space-detail/scenes', '获取物模型失败:', productId, failure)
    }
  }
  const loadThingModels = (productIds: string[]) => productIds.forEach(tryLoadThingModel)
  watch([() => condition.productId, () => action.productId], loadThingModels, { immediate: true })

  /** Returns the thing model of a task's device. If it can't be loaded, shows an error and returns undefined. */
  async function loadThingModelOrShowError(taskDevice: TaskDevice): Promise<ThingModel | undefined> {
    const { productId } = taskDevice
    if (!findCachedThingModel(productId)) {
      const endLoading = showLoading('加载中...')
      await tryLoadThingModel(productId)
      endLoading()
    }
    // The user may have selected another device in the meantime.
    if (productId !== taskDevice.productId) return undefined
    return findCachedThingModel(productId) ?? void showToast({ title: '设备信息没有加载出来，请重试' })
  }

  /** The property that the condition checks. */
  const conditionProperty = computed(() => findProperty(findCachedThingModel(condition.productId), condition.param))
  /** Whether the device has an alarm for this property, so that the user needs no task to be warned. */
  const hasBuiltInAlarm = computed(
    () => !!findProperty(findCachedThingModel(condition.productId), `high_${condition.param}_threshold`),
  )
  /**
   * Name of the value with which the condition compares. "" if none is selected. Undefined if the property has no list
   * of named values.
   */
  const conditionValueName = computed(() => {
    const choices = conditionProperty.value && findPropertyChoices(conditionProperty.value)
    return choices && (choices.find((choice) => String(choice.value) === String(condition.value))?.name ?? '')
  })
  /** What the device should do, with the values that the user can select for it. */
  const actionOption = computed(() => findActionOption(action, findCachedThingModel(action.productId)))

  // ---- Automatic name ----

  /** Returns a name that describes the action, or "" if none is selected. */
  function getAutomaticTaskName(): string {
    if (!actionOption.value) return ''
    const { name, requiredInput } = actionOption.value
    const valueText =
      requiredInput === 'value'
        ? action.value
        : requiredInput !== 'nothing' && formatChosenValue(action, actionOption.value)
    return truncateText(MAX_NAME_LENGTH, valueText ? `${name} - ${valueText}` : name)
  }

  /** Changes the action. Also updates the name of the task, unless the user has entered one. */
  function changeTaskAction(changes: Partial<TaskAction>): void {
    const isAutomatic = !task.name.trim() || task.name === getAutomaticTaskName()
    Object.assign(action, changes)
    if (isAutomatic) task.name = getAutomaticTaskName()
  }

  return {
    ...form,
    ...useTaskPickers({ task, devices, conditionProperty, actionOption, loadThingModelOrShowError, changeTaskAction }),
    task,
    hasChanges: () => JSON.stringify(task) !== initialJson,
    conditionProperty,
    hasBuiltInAlarm,
    conditionValueName,
    actionOption,
    changeTaskAction,
  }
}
