import { callDeviceFunction, isOnline, setDeviceProperty } from '../../../data/devices/device'
import { isOutcomeUnknown, succeeded } from '../../../services/reply'
import { createTurns } from '../../../services/turns'
import type { DeviceReader } from './device-reader'
import { isSame, type DeviceStore } from './device-store'
import { createLampTurns } from './lamp-turns'

type WriteReply = Awaited<ReturnType<typeof setDeviceProperty>>

/** Tells devices what to do. */
export function createDeviceOrders({ findDevice, readQuietly }: DeviceReader, store: DeviceStore) {
  const inTurn = createTurns<WriteReply>()
  const afterOthers = createLampTurns()
  /** Device and property → what the user wants. */
  const newest = new Map<string, { value: unknown; isSent?: boolean }>()

  /** An order that took long may arrive after the one that overtook it, and stay: the device is then told once more. */
  async function send(deviceId: string, propertyId: string, value: unknown): Promise<WriteReply> {
    const key = `${deviceId} ${propertyId}`
    const wanted = newest.get(key)!
    wanted.isSent = true
    try {
      const reply = await setDeviceProperty(deviceId, propertyId, value)
      if (!succeeded(reply)) throw new Error(reply.msg ?? '')
      return reply
    } finally {
      const last = newest.get(key)!
      if (last !== wanted && last.isSent) await insist(deviceId, propertyId, value)
    }
  }

  async function insist(deviceId: string, propertyId: string, overtaken: unknown): Promise<void> {
    const key = `${deviceId} ${propertyId}`
    const last = newest.get(key)!
    const isHeard = await readQuietly(deviceId)
    const told = store.told(deviceId, propertyId)
    const isUndone = isSame(propertyId, told, overtaken) && !isSame(propertyId, told, last.value)
    if (isHeard && isUndone && last === newest.get(key)) {
      await inTurn(key, () => send(deviceId, propertyId, last.value)).catch(() => {})
    }
  }

  /** Shown at once, and taken back when the device refuses. Fails with a text that may be shown, or an empty one. */
  async function writeDeviceProperty(
    propertyId: string,
    value: unknown,
    deviceId: string,
    follows?: Record<string, unknown>,
  ): Promise<WriteReply> {
    if (!deviceId) throw new Error('未选中设备')
    if (!findDevice(deviceId)) throw new Error('设备不存在')
    if (!isOnline(findDevice(deviceId))) throw new Error('设备离线，无法控制')
    const order = store.order(deviceId, propertyId, value, follows)
    function sendInTurn() {
      const key = `${deviceId} ${propertyId}`
      newest.set(key, { value })
      return inTurn(key, () => send(deviceId, propertyId, value))
    }
    try {
      const reply = await afterOthers(deviceId, propertyId, sendInTurn)
      order.taken(reply.data?.[0])
      // One setting may change others: another lamp shines in a colour of its own.
      if (!reply.data?.[0]) void readQuietly(deviceId)
      return reply
    } catch (failure) {
      // It may have reached the device all the same: the device's own word counts.
      const reading = isOutcomeUnknown(failure) && readQuietly(deviceId)
      if ((await reading) && order.isObeyed()) {
        order.taken()
        return { code: 0 }
      }
      order.refused()
      if (!reading) void readQuietly(deviceId)
      throw failure
    }
  }

  /** Fails like a write. */
  async function callFunction(functionId: string, inputs: Record<string, unknown>, deviceId: string) {
    if (!deviceId) throw new Error('请先选择设备')
    const reply = await callDeviceFunction(deviceId, functionId, inputs)
    if (!succeeded(reply)) throw new Error(reply.msg ?? '')
    void readQuietly(deviceId)
    return reply
  }

  return { writeDeviceProperty, callFunction }
}
