import { shallowReactive } from 'vue'
import { getErrorOrOfflineMessage } from '../../../composables/send-or-show-error'
import {
  isOnline,
  type callDeviceFunction,
  type DeviceRecord,
  type setDeviceProperty,
} from '../../../data/devices/device'
import type { ThingModel } from '../../../data/devices/thing-model'
import { isOutcomeUnknown } from '../../../services/reply'
import type { DeviceOrders } from './device-orders'
import type { DeviceReader } from './device-reader'
import type { DeviceStore } from './device-store'
import { isKnownProperty, PROPERTIES, type PropertyName, type PropertyValue } from './properties'
import { type Question, type ToastOptions, askUser, showLoadingToast, showToast } from '../../../shell/overlays'

type WriteReply = Awaited<ReturnType<typeof setDeviceProperty>>
type CallReply = Awaited<ReturnType<typeof callDeviceFunction>>
type Values = Record<string, unknown>

/** What a device can be told. Both fail with a text that may be shown, or an empty one. */
interface Commands {
  /**
   * Sets a property, in the device's own form. It is shown at once and goes back when the device refuses. `follows` are
   * other properties that change with it.
   */
  set(property: string, value: unknown, follows?: Values): Promise<WriteReply>
  call(functionId: string, inputs?: Values): Promise<CallReply>
}

/** Holds: the operation stops, with the text if there is one. */
export type Refusal = [isRefused: boolean, text?: string]

/** What goes with an order of the user. */
interface Operation<Reply> {
  /** The first that holds counts. */
  refusals?: Refusal[]
  ask?: Question
  /** Until the reply, and `release` ms after it or after the start, the same is not ordered again. */
  lock?: { name: string; release: number; from?: 'reply' | 'start' }
  /** Shows no spinner. */
  quiet?: boolean
  /** A text is a centred success; nothing is silence, also for what is no longer true when the reply comes. */
  success?: string | ToastOptions | ((reply: Reply) => string | ToastOptions | undefined)
  /** Called in place of `failure` when nobody knows whether it was done. */
  unknown?: () => void
  /** The text of the error bar, made of what the failure says (may be empty); nothing is silence. */
  failure?: (message: string) => string | ToastOptions
}

/** The device that a card works on, whichever that is at the moment. Everything read from it is reactive. */
export interface CardDevice extends Commands {
  /** Empty without any. */
  readonly id: string
  readonly name: string
  readonly isOnline: boolean
  /** What its product can do. */
  readonly model: ThingModel
  /** Its product has this property. */
  has(property: string): boolean
  /** What the card shows of a property: the user's last order, else what the device says. */
  value<Name extends PropertyName>(property: Name): PropertyValue<Name>
  value(property: string): unknown
  /** What the device itself last said, whatever was ordered since. */
  told<Name extends PropertyName>(property: Name): PropertyValue<Name>
  /** Shows a value that is still being chosen; nothing is sent. */
  show(property: string, value: unknown): void
  /** Asks the device for its values, which otherwise happens every three seconds. False when it could not be asked. */
  refresh(): Promise<boolean>

  /** An order of the user from the first doubt to the last word. True when it was done. */
  operate<Reply>(send: (device: Commands) => Promise<Reply>, operation: Operation<Reply>): Promise<boolean>
  isLocked(name: string): boolean

  /** All devices that the card could work on. */
  readonly choices: readonly DeviceRecord[]
  choose(deviceId: string): Promise<void>
}

interface Needs {
  current: () => DeviceRecord | undefined
  choices: () => readonly DeviceRecord[]
  choose: (deviceId: string) => Promise<void>
  reader: DeviceReader
  store: DeviceStore
  orders: DeviceOrders
}

export function createCardDevice({ current, choices, choose, reader, store, orders }: Needs): CardDevice {
  const model = () => reader.modelOf(current())
  const locks = shallowReactive(new Set<string>())
  const idOf = () => current()?.id ?? ''

  function read(property: string, value: unknown): unknown {
    if (!isKnownProperty(property)) return value
    const { read, missing, unheard } = PROPERTIES[property]
    if (value === undefined || value === null) return store.hasSpoken(idOf()) ? missing : unheard
    return read(value)
  }

  const commandsTo = (deviceId: string): Commands => ({
    set: (property, value, follows) => orders.writeDeviceProperty(property, value, deviceId, follows),
    call: (functionId, inputs = {}) => orders.callFunction(functionId, inputs, deviceId),
  })

  /** A toast that names its type has a look of its own. */
  function toast(told: string | ToastOptions | undefined, look: ToastOptions): void {
    if (typeof told === 'string') showToast({ title: told, ...look })
    else if (told) showToast(told.type ? told : { ...look, ...told })
  }

  async function operate<Reply>(send: (device: Commands) => Promise<Reply>, operation: Operation<Reply>) {
    const { refusals = [], ask: question, lock, quiet, success, failure, unknown } = operation
    const deviceId = idOf()
    const refusal = refusals.find(([isRefused]) => isRefused)
    if (refusal) {
      toast(refusal[1], { type: 'warning', simple: true })
      return false
    }
    if (question && !(await askUser(question))) return false

    const key = lock && `${deviceId} ${lock.name}`
    if (key && locks.has(key)) {
      toast('操作进行中...', { type: 'info', simple: true })
      return false
    }
    const startedAt = Date.now()
    if (key) locks.add(key)
    const endLoading = quiet ? () => {} : showLoadingToast()
    try {
      const reply = await send(commandsTo(deviceId))
      const told = typeof success === 'function' ? success(reply) : success
      if (told) toast(told, { type: 'success', centered: true })
      else endLoading()
      return true
    } catch (error) {
      const isUnknown = unknown && isOutcomeUnknown(error)
      if (failure && !isUnknown) toast(failure(getErrorOrOfflineMessage(error, '')), { type: 'error', simple: true })
      else endLoading()
      if (isUnknown) unknown()
      return false
    } finally {
      const passed = lock?.from === 'start' ? Date.now() - startedAt : 0
      if (key) setTimeout(() => locks.delete(key), lock.release - passed)
    }
  }

  return {
    get id() {
      return idOf()
    },
    get name() {
      return current()?.name ?? ''
    },
    get isOnline() {
      return isOnline(current())
    },
    get model() {
      return model()
    },
    get choices() {
      return choices()
    },
    choose,
    has: (property) => model().properties.some(({ id }) => id === property),
    value: (property: string) => read(property, store.shown(idOf(), property)) as never,
    told: (property) => read(property, store.told(idOf(), property)) as never,
    refresh: async () => !!idOf() && reader.readQuietly(idOf()),
    show: (property, value) => store.draft(idOf(), property, value),
    set: (...order) => commandsTo(idOf()).set(...order),
    call: (...order) => commandsTo(idOf()).call(...order),
    operate,
    isLocked: (name) => locks.has(`${idOf()} ${name}`),
  }
}
