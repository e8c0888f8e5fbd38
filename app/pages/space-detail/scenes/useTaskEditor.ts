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
import { getTaskError } from './missing'
import { useTaskPickers } from './useTaskPickers'

export const MAX_NAME_LENGTH = 30

const deepCopy = <T>(record: T): T => JSON.parse(JSON.stringify(record))

/** The task to begin with, its devices named as they are called now. */
function createInitialTask(savedTask: SceneTaskRecord | null, devices: readonly DeviceRecord[]): SceneTaskRecord {
  const task = deepCopy(savedTask ?? createEmptyTask(formatHourMinute(toBackendTime())))
  const { condition, action } = task
  if (!savedTask && devices.length === 1)
    for (const side of [condition, action]) Object.assign(side, toTaskDevice(devices[0]))
  const findDevice = (side: TaskDevice) => devices.find((one) => String(one.id) === side.device)
  for (const side of [condition, action]) {
    const device = findDevice(side)
    if (device) Object.assign(side, toTaskDevice(device))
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
  /** The task to change; null begins a new one. */
  savedTask: SceneTaskRecord | null
  devices: readonly DeviceRecord[]
  /** The name under which the task is kept until it is finished; a task that waits in its scene is kept with that. */
  draftName?: string
  /** Takes the finished task; true once it is safe. */
  saveTask: (task: SceneTaskRecord) => Promise<boolean>
}

/** One task while the user puts it together. It belongs to one opening of the editor and ends with it. */
export function useTaskEditor({ savedTask, devices, draftName, saveTask }: TaskEditorOptions) {
  const initialValues = createInitialTask(savedTask, devices)
  const initialJson = JSON.stringify(initialValues)
  const form = useForm({
    initialValues,
    draftName,
    async send(finished): Promise<boolean> {
      const missing = getTaskError(finished, findCachedThingModel)
      if (missing) showToast({ title: missing })
      if (missing) return false
      const taskCopy = deepCopy(finished)
      const isSaved = await saveTask(taskCopy)
      // What the backend has of it already is not made a second time.
      if (!isSaved) Object.assign(finished, { id: taskCopy.id, isUnbound: taskCopy.isUnbound })
      return isSaved
    },
  })
  const task = form.values
  const { condition, action } = task

  // ---- What the devices can do ----

  async function loadModel(productId: string): Promise<void> {
    try {
      if (productId) await loadThingModel(productId)
    } catch (failure) {
      log('warn', 'space-detail/scenes', '获取物模型失败:', productId, failure)
    }
  }
  watch([() => condition.productId, () => action.productId], (ids) => ids.forEach(loadModel), { immediate: true })

  async function loadModelOrShowError(side: TaskDevice): Promise<ThingModel | undefined> {
    const { productId } = side
    if (!findCachedThingModel(productId)) {
      const endLoading = showLoading('加载中...')
      await loadModel(productId)
      endLoading()
    }
    // The user may have chosen another device meanwhile.
    if (productId !== side.productId) return undefined
    return findCachedThingModel(productId) ?? void showToast({ title: '设备信息没有加载出来，请重试' })
  }

  const conditionProperty = computed(() => findProperty(findCachedThingModel(condition.productId), condition.param))
  /** The device tells its owner by itself when this reading goes too far. */
  const hasBuiltInAlarm = computed(
    () => !!findProperty(findCachedThingModel(condition.productId), `high_${condition.param}_threshold`),
  )
  /** The choice that the condition waits for; undefined when it is no choice. */
  const conditionValueName = computed(() => {
    const choices = conditionProperty.value && findPropertyChoices(conditionProperty.value)
    return choices && (choices.find((one) => String(one.value) === String(condition.value))?.name ?? '')
  })
  const actionOption = computed(() => findActionOption(action, findCachedThingModel(action.productId)))

  // ---- The name follows the action until the user gives another ----

  function getAutomaticName(): string {
    if (!actionOption.value) return ''
    const { name, requiredInput } = actionOption.value
    const valueText =
      requiredInput === 'value'
        ? action.value
        : requiredInput !== 'nothing' && formatChosenValue(action, actionOption.value)
    return truncateText(MAX_NAME_LENGTH, valueText ? `${name} - ${valueText}` : name)
  }

  function changeAction(changes: Partial<TaskAction>): void {
    const isAutomatic = !task.name.trim() || task.name === getAutomaticName()
    Object.assign(action, changes)
    if (isAutomatic) task.name = getAutomaticName()
  }

  return {
    ...form,
    ...useTaskPickers({ task, devices, conditionProperty, actionOption, loadModelOrShowError, changeAction }),
    task,
    isChanged: () => JSON.stringify(task) !== initialJson,
    conditionProperty,
    hasBuiltInAlarm,
    conditionValueName,
    actionOption,
    changeAction,
  }
}
