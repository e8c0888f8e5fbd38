import type { DeviceRecord } from './device'
import type { SceneRule } from './scene-rule'

/** A task of a scene: a trigger, and what a device does then. */
export interface SceneTaskRecord {
  /** Id of the task in the backend. Null until the task has been saved. */
  id: number | string | null
  /** True if the task has been saved, but doesn't belong to a scene yet. */
  isUnbound?: boolean
  name: string
  description?: string
  /** "manual" for triggers that this app doesn't support. */
  triggerType: 'time' | 'condition' | 'manual'
  /** Time of day as HH:mm. */
  triggerTime: string
  /** Days of the week, from 0 for Sunday to 6 for Saturday. An empty list means every day. */
  repeat: number[]
  condition: TaskCondition
  action: TaskAction
  /**
   * The rule that the task was loaded from. `trigger` and `action` contain the trigger and the action of the loaded
   * task as text. When the task is saved, they are compared with the current ones to find out what the user has
   * changed.
   */
  stored?: { rule: SceneRule; trigger: string; action: string }
}

/**
 * The device that a task observes or controls. In tasks of templates it can be a placeholder, for which the user
 * chooses a device.
 */
export interface TaskDevice {
  device: string
  deviceName: string
  productId: string
}

export type TriggerMode = 'reportProperty' | 'online' | 'offline'

export interface TaskCondition extends TaskDevice {
  triggerMode: TriggerMode
  param: string
  paramName: string
  operator: '' | 'gt' | 'gte' | 'lt' | 'lte' | 'eq' | 'between' | 'eq_true' | 'eq_false'
  value: unknown
  minValue: unknown
  maxValue: unknown
}

export interface TaskAction extends TaskDevice {
  actionType: '' | 'property' | 'function'
  propertyId: string
  functionId: string
  /** Value to set. Brightness is always in percent, even if the device uses another range. */
  value: unknown
  functionInputs: Record<string, unknown>
  /** Name of the action in the stored rule. Shown while the thing model of the product isn't loaded. */
  typeName: string
}

const NO_DEVICE: TaskDevice = { device: '', deviceName: '', productId: '' }
export const EMPTY_CONDITION = {
  param: '',
  paramName: '',
  operator: '',
  value: '',
  minValue: '',
  maxValue: '',
} as const
export const EMPTY_ACTION = {
  actionType: '',
  propertyId: '',
  functionId: '',
  value: '',
  functionInputs: {},
  typeName: '',
} as const

export const createEmptyTask = (triggerTime = '08:00'): SceneTaskRecord => ({
  id: null,
  name: '',
  triggerType: 'time',
  triggerTime,
  repeat: [],
  condition: { ...NO_DEVICE, triggerMode: 'reportProperty', ...EMPTY_CONDITION },
  action: { ...NO_DEVICE, ...EMPTY_ACTION },
})

/** Whether the user hasn't entered or chosen a value. 0 and false count as values. */
export const isEmpty = (value: unknown) => value === '' || value === null || value === undefined

/** Whether a task of a template contains a placeholder, such as "{deviceId}", instead of a device. */
export const isPlaceholderDevice = ({ device, deviceName }: TaskDevice) => /\{device/.test(device + deviceName)

export const toTaskDevice = ({ id, name, productName, productId }: DeviceRecord): TaskDevice => ({
  device: String(id),
  deviceName: name || productName,
  productId: String(productId ?? ''),
})

/**
 * Replaces the placeholders in tasks of templates by devices. Uses the device that the user has already chosen for the
 * same product. Otherwise uses the space's device of this product, if there is exactly one.
 */
export function replacePlaceholderDevices(tasks: readonly SceneTaskRecord[], devices: readonly DeviceRecord[]): void {
  const taskDevices = tasks.flatMap(({ condition, action }): TaskDevice[] => [condition, action])
  for (const placeholder of taskDevices.filter(isPlaceholderDevice)) {
    const hasProductOfPlaceholder = (taskDevice: TaskDevice) =>
      taskDevice.productId === placeholder.productId && !isPlaceholderDevice(taskDevice)
    const suitableDevices = devices.map(toTaskDevice).filter(hasProductOfPlaceholder)
    const { device, deviceName } =
      taskDevices.find(hasProductOfPlaceholder) ?? (suitableDevices.length === 1 ? suitableDevices[0] : placeholder)
    Object.assign(placeholder, { device, deviceName })
  }
}
