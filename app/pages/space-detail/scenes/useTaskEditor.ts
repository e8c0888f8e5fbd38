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
import { whatIsMissing } from './missing'
import { useTaskPickers } from './useTaskPickers'

export const LONGEST_NAME = 30

const copyOf = <T>(record: T): T => JSON.parse(JSON.stringify(record))

/** The task to begin with, its devices named as they are called now. */
function startWith(given: SceneTaskRecord | null, devices: readonly DeviceRecord[]): SceneTaskRecord {
  const task = copyOf(given ?? createEmptyTask(formatHourMinute(toBackendTime())))
  const { condition, action } = task
  if (!given && devices.length === 1)
    for (const side of [condition, action]) Object.assign(side, toTaskDevice(devices[0]))
  const find = (side: TaskDevice) => devices.find((one) => String(one.id) === side.device)
  for (const side of [condition, action]) {
    const known = find(side)
    if (known) Object.assign(side, toTaskDevice(known))
  }
  if (task.triggerType === 'condition' && condition.device && !find(condition) && !isPlaceholderDevice(condition)) {
    Object.assign(condition, EMPTY_CONDITION, { device: '', deviceName: '', productId: '' })
    showToast({ title: '监测设备已失效，请重新选择' })
  }
  return task
}

interface Needs {
  /** The task to change; null begins a new one. */
  given: SceneTaskRecord | null
  devices: readonly DeviceRecord[]
  /** The name under which the task is kept until it is finished; a task that waits in its scene is kept with that. */
  draft?: string
  /** Takes the finished task; true once it is safe. */
  confirm: (task: SceneTaskRecord) => Promise<boolean>
}

/** One task while the user puts it together. It belongs to one opening of the editor and ends with it. */
export function useTaskEditor({ given, devices, draft, confirm }: Needs) {
  const start = startWith(given, devices)
  const untouched = JSON.stringify(start)
  const form = useForm({
    initialValues: start,
    draftName: draft,
    async send(finished): Promise<boolean> {
      const missing = whatIsMissing(finished, findCachedThingModel)
      if (missing) showToast({ title: missing })
      if (missing) return false
      const handedOver = copyOf(finished)
      const isSafe = await confirm(handedOver)
      // What the backend has of it already is not made a second time.
      if (!isSafe) Object.assign(finished, { id: handedOver.id, isUnbound: handedOver.isUnbound })
      return isSafe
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

  async function modelFor(side: TaskDevice): Promise<ThingModel | undefined> {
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

  const watched = computed(() => findProperty(findCachedThingModel(condition.productId), condition.param))
  /** The device tells its owner by itself when this reading goes too far. */
  const isGuarded = computed(
    () => !!findProperty(findCachedThingModel(condition.productId), `high_${condition.param}_threshold`),
  )
  /** The choice that the condition waits for; undefined when it is no choice. */
  const watchedChoice = computed(() => {
    const choices = watched.value && findPropertyChoices(watched.value)
    return choices && (choices.find((one) => String(one.value) === String(condition.value))?.name ?? '')
  })
  const option = computed(() => findActionOption(action, findCachedThingModel(action.productId)))

  // ---- The name follows the action until the user gives another ----

  function automaticName(): string {
    if (!option.value) return ''
    const { name, requiredInput: asks } = option.value
    const chosen = asks === 'value' ? action.value : asks !== 'nothing' && formatChosenValue(action, option.value)
    return truncateText(LONGEST_NAME, chosen ? `${name} - ${chosen}` : name)
  }

  function changeAction(changes: Partial<TaskAction>): void {
    const isAutomatic = !task.name.trim() || task.name === automaticName()
    Object.assign(action, changes)
    if (isAutomatic) task.name = automaticName()
  }

  return {
    ...form,
    ...useTaskPickers({ task, devices, watched, option, modelFor, changeAction }),
    task,
    isChanged: () => JSON.stringify(task) !== untouched,
    watched,
    isGuarded,
    watchedChoice,
    option,
    changeAction,
  }
}
