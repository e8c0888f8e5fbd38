import { shallowReactive, type ComputedRef } from 'vue'
import { getErrorOrOfflineMessage } from '../../../composables/send-or-show-error'
import {
  isOnline,
  type callDeviceFunction,
  type DeviceRecord,
  type setDeviceProperty,
} from '../../../data/devices/device'
import type { ThingModel } from '../../../data/devices/thing-model'
import { isOutcomeUnknown } from '../../../services/reply'
import type { CommandSender } from './command-sender'
import type { DeviceReader } from './device-reader'
import type { DeviceValueStore } from './device-store'
import { isKnownProperty, PROPERTIES, type PropertyName, type PropertyValue } from './properties'
import { type Question, type ToastOptions, askUser, showLoadingToast, showToast } from '../../../shell/overlays'

type WriteReply = Awaited<ReturnType<typeof setDeviceProperty>>
type CallReply = Awaited<ReturnType<typeof callDeviceFunction>>
type Values = Record<string, unknown>

/** Sends commands to a device. Both functions reject with an error message for the user, which may be empty. */
interface DeviceControl {
  /**
   * Writes a property, in the device's own format. The new value is shown immediately, and the old one again if the
   * device refuses. `sideEffects` contains other properties that the device changes at the same time.
   */
  setProperty(property: string, value: unknown, sideEffects?: Values): Promise<WriteReply>
  callFunction(functionId: string, inputs?: Values): Promise<CallReply>
}
type SendCommand<Reply> = (device: DeviceControl) => Promise<Reply>

/** A reason why an operation isn't possible. If `isRefused` is true, no command is sent and the user sees the text. */
export type Refusal = [isRefused: boolean, text?: string]

interface OperationOptions<Reply> {
  /** Reasons against the operation. The user sees the first one that applies. */
  refusals?: Refusal[]
  /** A question that the user must confirm first. */
  question?: Question
  /**
   * Prevents another operation with the same name until the device has replied and a delay has passed. `releaseDelay`
   * is in milliseconds. It starts with the reply, or with the operation if `delayFrom` is "start".
   */
  lock?: { name: string; releaseDelay: number; delayFrom?: 'reply' | 'start' }
  /** Shows no loading toast. */
  isQuiet?: boolean
  /**
   * Toast after success. A function can return undefined to show none, for example if the user has changed the value
   * again in the meantime.
   */
  successToast?: string | ToastOptions | ((reply: Reply) => string | ToastOptions | undefined)
  /**
   * Called instead of showing an error if the reply was lost, because the device may have executed the command.
   * `refreshValues` requests the device's values, to find out. It resolves to false if that failed, or if the user has
   * selected another device since, whose values say nothing about this command.
   */
  onReplyLost?: (refreshValues: () => Promise<boolean>) => void
  /**
   * Returns the toast for an error. The message of the error may be empty. Without this function, no toast is shown.
   */
  getErrorToast?: (message: string) => string | ToastOptions
}

/** The device that a card shows and controls. The user can select another one. All values are reactive. */
export interface CardDevice extends DeviceControl {
  /** Id of the device, or "" if there is none. */
  readonly id: string
  readonly name: string
  readonly isOnline: boolean
  /** The properties, functions and events of the device's product. */
  readonly model: ThingModel
  /** Whether the device's product has a property. */
  hasProperty(property: string): boolean
  /**
   * Returns the value of a property that the card shows: the one that the user has just chosen, otherwise the one that
   * the device has reported.
   */
  getValue<Name extends PropertyName>(property: Name): PropertyValue<Name>
  getValue(property: string): unknown
  /** Returns the last value that the device has reported, even if the user has chosen another one since. */
  getReportedValue<Name extends PropertyName>(property: Name): PropertyValue<Name>
  /** Shows a value while the user is still choosing it, for example with a slider. Sends nothing. */
  showUnsentValue(property: string, value: unknown): void
  /**
   * Requests the device's values now, instead of at the next refresh three seconds later. Resolves to false if that
   * failed.
   */
  refreshValues(): Promise<boolean>

  /**
   * Sends a command for the user: checks whether it is possible, asks for confirmation and shows the result. Resolves
   * to true if the device has accepted the command.
   */
  runOperation<Reply>(sendCommand: SendCommand<Reply>, options: OperationOptions<Reply>): Promise<boolean>
  /** Whether the `lock` with this name prevents an operation, because another one is running or has just finished. */
  isOperationLocked(lockName: string): boolean

  /** All devices of the space that the card can control. */
  readonly availableDevices: readonly DeviceRecord[]
  selectDevice(deviceId: string): Promise<void>
}

interface CardDeviceOptions {
  currentDevice: ComputedRef<DeviceRecord | undefined>
  availableDevices: ComputedRef<readonly DeviceRecord[]>
  selectDevice: (deviceId: string) => Promise<void>
  reader: DeviceReader
  store: DeviceValueStore
  commandSender: CommandSender
}

export function createCardDevice(options: CardDeviceOptions): CardDevice {
  const { currentDevice, availableDevices, selectDevice, reader, store, commandSender } = options
  const getCurrentDeviceId = () => currentDevice.value?.id ?? ''
  const getThingModel = () => reader.getThingModel(currentDevice.value)
  const locks = shallowReactive(new Set<string>())

  /** Converts a reported value into the form that cards use. Returns a default if the device has reported none. */
  function parseReportedValue(property: string, reportedValue: unknown): unknown {
    if (!isKnownProperty(property)) return reportedValue
    const { parse, defaultValue, initialValue } = PROPERTIES[property]
    if (reportedValue === undefined || reportedValue === null)
      return store.hasKnownValues(getCurrentDeviceId()) ? defaultValue : initialValue
    return parse(reportedValue)
  }

  const createDeviceControl = (getDeviceId: () => string): DeviceControl => ({
    setProperty: (property, newValue, sideEffects) =>
      commandSender.writeDeviceProperty(property, newValue, getDeviceId(), sideEffects),
    callFunction: (functionId, inputs = {}) => commandSender.callFunction(functionId, inputs, getDeviceId()),
  })

  /**
   * Shows a text or toast. The defaults are not used for a toast with a type, because the type decides how it looks.
   */
  function showToastWithDefaults(toast: string | ToastOptions | undefined, defaults: ToastOptions): void {
    if (typeof toast === 'string') showToast({ title: toast, ...defaults })
    else if (toast) showToast(toast.type ? toast : { ...defaults, ...toast })
  }

  async function runOperation<Reply>(sendCommand: SendCommand<Reply>, operationOptions: OperationOptions<Reply>) {
    const { refusals = [], question, lock, isQuiet, successToast, getErrorToast, onReplyLost } = operationOptions
    const deviceId = getCurrentDeviceId()
    const refusal = refusals.find(([isRefused]) => isRefused)
    if (refusal) {
      showToastWithDefaults(refusal[1], { type: 'warning', simple: true })
      return false
    }
    if (question && !(await askUser(question))) return false

    const lockKey = lock && `${deviceId} ${lock.name}`
    if (lockKey && locks.has(lockKey)) {
      showToastWithDefaults('操作进行中...', { type: 'info', simple: true })
      return false
    }
    const startTime = Date.now()
    if (lockKey) locks.add(lockKey)
    const endLoading = isQuiet ? () => {} : showLoadingToast()
    try {
      const reply = await sendCommand(createDeviceControl(() => deviceId))
      const toast = typeof successToast === 'function' ? successToast(reply) : successToast
      if (toast) showToastWithDefaults(toast, { type: 'success', centered: true })
      else endLoading()
      return true
    } catch (error) {
      const isReplyLost = onReplyLost && isOutcomeUnknown(error)
      if (getErrorToast && !isReplyLost)
        showToastWithDefaults(getErrorToast(getErrorOrOfflineMessage(error, '')), { type: 'error', simple: true })
      else endLoading()
      if (isReplyLost)
        onReplyLost(async () => (await reader.tryReadDeviceValues(deviceId)) && getCurrentDeviceId() === deviceId)
      return false
    } finally {
      const elapsed = lock?.delayFrom === 'start' ? Date.now() - startTime : 0
      if (lockKey) setTimeout(() => locks.delete(lockKey), lock.releaseDelay - elapsed)
    }
  }

  return {
    ...createDeviceControl(getCurrentDeviceId),
    get id() {
      return getCurrentDeviceId()
    },
    get name() {
      return currentDevice.value?.name ?? ''
    },
    get isOnline() {
      return isOnline(currentDevice.value)
    },
    get model() {
      return getThingModel()
    },
    get availableDevices() {
      return availableDevices.value
    },
    selectDevice,
    hasProperty: (property) => getThingModel().properties.some(({ id }) => id === property),
    getValue: (property: string) =>
      parseReportedValue(property, store.getShownValue(getCurrentDeviceId(), property)) as never,
    getReportedValue: (property) =>
      parseReportedValue(property, store.getReportedValue(getCurrentDeviceId(), property)) as never,
    refreshValues: async () => !!getCurrentDeviceId() && reader.tryReadDeviceValues(getCurrentDeviceId()),
    showUnsentValue: (property, value) => store.showUnsentValue(getCurrentDeviceId(), property, value),
    runOperation,
    isOperationLocked: (lockName) => locks.has(`${getCurrentDeviceId()} ${lockName}`),
  }
}
