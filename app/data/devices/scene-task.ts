import type { DeviceRecord } from './device'
import type { SceneRule } from './scene-rule'

/** A task of a smart scene: what sets it off, and what one device then does. */
export interface SceneTaskRecord {
  /** The backend's action that holds the task; null until there is one. */
  id: number | string | null
  /** The backend has the task, but no scene does it yet. */
  isUnbound?: boolean
  name: string
  description?: string
  /** "manual" is what the app cannot set off or does not understand. */
  triggerType: 'time' | 'condition' | 'manual'
  /** HH:mm */
  triggerTime: string
  /** From 0 for Sunday to 6; none means every day. */
  repeat: number[]
  condition: TaskCondition
  action: TaskAction
  /** The rule that the task was read from, and what it meant then. */
  stored?: { rule: SceneRule; trigger: string; action: string }
}

/** One side of a task: a device, or the place of one that the user has yet to choose. */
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
  /** Brightness is in percent, whatever the device counts in. */
  value: unknown
  functionInputs: Record<string, unknown>
  /** What a rule calls the action; shown while the product's model is not at hand. */
  typeName: string
}

const NO_DEVICE: TaskDevice = { device: '', deviceName: '', productId: '' }
export const NOTHING_WATCHED = {
  param: '',
  paramName: '',
  operator: '',
  value: '',
  minValue: '',
  maxValue: '',
} as const
export const NOTHING_DONE = {
  actionType: '',
  propertyId: '',
  functionId: '',
  value: '',
  functionInputs: {},
  typeName: '',
} as const

export const newTask = (triggerTime = '08:00'): SceneTaskRecord => ({
  id: null,
  name: '',
  triggerType: 'time',
  triggerTime,
  repeat: [],
  condition: { ...NO_DEVICE, triggerMode: 'reportProperty', ...NOTHING_WATCHED },
  action: { ...NO_DEVICE, ...NOTHING_DONE },
})

/** Nothing was typed or chosen; 0 and "off" are something. */
export const isEmpty = (value: unknown) => value === '' || value === null || value === undefined

/** Templates name devices so that the user has to choose. */
export const isPlaceholder = ({ device, deviceName }: TaskDevice) => /\{device/.test(device + deviceName)

export const sideOf = ({ id, name, productName, productId }: DeviceRecord): TaskDevice => ({
  device: String(id),
  deviceName: name || productName,
  productId: String(productId ?? ''),
})

/**
 * Puts devices where templates leave them open: the one that the user has chosen for such a place already, else the only
 * one of the space that it can be.
 */
export function fillPlaces(tasks: readonly SceneTaskRecord[], devices: readonly DeviceRecord[]): void {
  const sides = tasks.flatMap(({ condition, action }): TaskDevice[] => [condition, action])
  for (const side of sides.filter(isPlaceholder)) {
    const isSuitable = (one: TaskDevice) => one.productId === side.productId && !isPlaceholder(one)
    const suitable = devices.map(sideOf).filter(isSuitable)
    const { device, deviceName } = sides.find(isSuitable) ?? (suitable.length === 1 ? suitable[0] : side)
    Object.assign(side, { device, deviceName })
  }
}
