import type { CustomToastOptions } from '../../../composables/useFeedback'
import { callDeviceFunction, setDeviceProperty } from '../../../data/device'
import { messageOf, succeeded } from '../../../services/reply'
import { createTurns } from '../../../services/turns'
import type { LinkCore } from './core'
import type { CardState, DeviceLink, Operation } from './types'

type Fields = Partial<Record<keyof CardState, unknown>>

const PAUSE = 2000

/** Tells devices what to do: the two plain ways, and the one course that every control follows. */
export function createOperating(core: LinkCore, pauseAutoRefresh: (ms: number) => void) {
  const { devices, values, busy, guard, host } = core
  const { feedback } = host
  const cards = core.cards as Fields
  /** Which operation each field was last taken from. Operations are numbered as they start. */
  const settledBy = new Map<string, number>()
  /** Operations whose outcome is already shown but still open: what their fields were before. */
  const open = new Map<number, Fields>()
  let count = 0

  const inTurn = createTurns<Awaited<ReturnType<DeviceLink['writeDeviceProperty']>>>()

  async function send(deviceId: string, propertyId: string, value: unknown) {
    const settle = values.beginWrite(deviceId, propertyId, value)
    try {
      const reply = await setDeviceProperty(deviceId, propertyId, value)
      if (!succeeded(reply)) throw new Error(reply.msg ?? '')
      settle(true, reply.data?.[0])
      return reply
    } catch (failure) {
      settle(false)
      throw failure
    }
  }

  const writeDeviceProperty: DeviceLink['writeDeviceProperty'] = async (propertyId, value, deviceId) => {
    const target = deviceId || devices.selectedDeviceId
    pauseAutoRefresh(PAUSE)
    if (!target) throw new Error('未选中设备')
    if (!core.findDevice(target)) throw new Error('设备不存在')
    if (!core.isOnline(target)) throw new Error('设备离线，无法控制')
    return inTurn(`${target} ${propertyId}`, () => send(target, propertyId, value))
  }

  const handleFunctionExecute: DeviceLink['handleFunctionExecute'] = async (call) => {
    const { functionId, params, onSuccess, onError } = call
    const target = call.deviceId || devices.selectedDeviceId
    if (!target) {
      if (onError) onError('请先选择设备')
      else feedback.show({ message: '请先选择设备', type: 'warning', simple: true })
      return
    }
    feedback.show({ type: 'loading', centered: true })
    pauseAutoRefresh(PAUSE)
    let failure: unknown
    const reply = await callDeviceFunction(target, functionId, params).catch((reason) => void (failure = reason))
    if (succeeded(reply) && !onSuccess) {
      const name = core.model.functionsMetadata.find(({ id }) => id === functionId)?.name ?? '功能'
      feedback.show({ message: `${name}执行成功`, type: 'success', centered: true })
      return
    }
    feedback.hide()
    if (succeeded(reply)) onSuccess?.(reply)
    else onError?.(messageOf(failure ?? reply, ''))
  }

  // ---- What a card shows of an operation, in whatever order the outcomes come ----

  function showAtOnce(number: number, fields: Fields): void {
    open.set(number, Object.fromEntries(Object.keys(fields).map((field) => [field, cards[field as keyof CardState]])))
    Object.assign(cards, fields)
  }

  function takeBack(number: number): void {
    for (const [field, value] of Object.entries(open.get(number) ?? {})) {
      // A later tap shows its own; should that one fail too, this is what it goes back to.
      const later = [...open].find(([other, before]) => other > number && field in before)?.[1]
      if (later) Object.assign(later, { [field]: value })
      else if ((settledBy.get(field) ?? 0) < number) Object.assign(cards, { [field]: value })
    }
  }

  function showOutcome(number: number, fields: Fields): void {
    for (const [field, value] of Object.entries(fields)) {
      if ((settledBy.get(field) ?? 0) > number) continue
      settledBy.set(field, number)
      if (!open.has(number)) Object.assign(cards, { [field]: value })
    }
  }

  /** A toast that names its type has a look of its own. */
  function toast(told: string | CustomToastOptions | undefined, look: CustomToastOptions): void {
    if (typeof told === 'string') feedback.show({ message: told, ...look })
    else if (told) feedback.show(told.type ? told : { ...look, ...told })
  }

  async function operate<Reply>(operation: Operation<Reply>): Promise<boolean> {
    const { module, refusals = [], ask, lock, marks, quiet, shows, atOnce, send, success, failure } = operation
    const device = core.deviceOf(module)
    const refusal = refusals.find(([isRefused]) => isRefused)
    if (refusal) {
      toast(refusal[1], { type: 'warning', simple: true })
      return false
    }
    if (ask && !(await feedback.showConfirm(ask))) return false
    if (lock && busy[lock.flag]) return false

    const number = ++count
    const release = () => lock && setTimeout(() => (busy[lock.flag] = false), lock.release)
    if (lock) busy[lock.flag] = true
    if (lock?.from === 'start') release()
    if (marks) guard.touchComponentOperation()
    if (!quiet) feedback.show({ type: 'loading', centered: true })
    if (atOnce) showAtOnce(number, shows as Fields)
    let isInDoubt = false
    try {
      const reply = await send(device)
      const shown = typeof shows === 'function' ? shows(reply) : (shows ?? {})
      if (!shown) throw new Error()
      if (core.deviceOf(module) === device) showOutcome(number, shown)
      if (success) toast(typeof success === 'function' ? success(reply) : success, { type: 'success', centered: true })
      else if (!quiet) feedback.hide()
      return true
    } catch (error) {
      if (core.deviceOf(module) === device) takeBack(number)
      // It may have reached the device all the same: from here on the device's own word counts.
      isInDoubt = true
      if (marks) guard.endGuard()
      if (failure) toast(failure(messageOf(error, '')), { type: 'error', simple: true })
      else if (!quiet) feedback.hide()
      return false
    } finally {
      open.delete(number)
      if (lock?.from !== 'start') release()
      if (isInDoubt) setTimeout(core.askAgain, lock?.release, device)
    }
  }

  return { writeDeviceProperty, handleFunctionExecute, operate }
}
