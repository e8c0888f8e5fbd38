import { callDeviceFunction, isOnline, setDeviceProperty } from '../../../data/devices/device'
import { isOutcomeUnknown, hasSucceeded } from '../../../services/reply'
import { createLatestOnlyQueue } from '../../../services/latest-only-queue'
import type { DeviceReader } from './device-reader'
import { isSame, type DeviceStore } from './device-store'
import { createLampTurns } from './lamp-turns'

type WriteReply = Awaited<ReturnType<typeof setDeviceProperty>>

interface Setting {
  propertyId: string
  value: unknown
}

/** A favourite and a colour of one's own take each other's place. */
const COLOUR = ['light_color', 'favorite_color_index']
/** Orders for the same thing reach a device one after the other. */
const turnOf = (deviceId: string, propertyId: string) =>
  `${deviceId} ${COLOUR.includes(propertyId) ? 'colour' : propertyId}`

/** A network on which orders overtake each other loses some, too. */
const MOST_TRIES = 3

/** Tells devices what to do. */
export function createDeviceOrders({ findDevice, readQuietly }: DeviceReader, store: DeviceStore) {
  const sendNewest = createLatestOnlyQueue<WriteReply>()
  const afterOthers = createLampTurns()
  /** Turn → what the user wants. */
  const newest = new Map<string, Setting & { isSent?: boolean }>()

  /** An order that took long may arrive after the one that overtook it, and stay: the device is then told once more. */
  async function send(deviceId: string, { propertyId, value }: Setting): Promise<WriteReply> {
    const turn = turnOf(deviceId, propertyId)
    const wanted = newest.get(turn)!
    wanted.isSent = true
    try {
      const reply = await setDeviceProperty(deviceId, propertyId, value)
      if (!hasSucceeded(reply)) throw new Error(reply.msg ?? '')
      return reply
    } catch (failure) {
      // Its user is told, and does not expect it any more.
      wanted.isSent = false
      throw failure
    } finally {
      const last = newest.get(turn)!
      if (last !== wanted && last.isSent) await insist(deviceId, { propertyId, value })
    }
  }

  async function insist(deviceId: string, overtaken: Setting): Promise<void> {
    const turn = turnOf(deviceId, overtaken.propertyId)
    const last = newest.get(turn)!
    const isTold = ({ propertyId, value }: Setting) => isSame(propertyId, store.told(deviceId, propertyId), value)
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const isHeard = await readQuietly(deviceId)
      const isUndone = !isHeard || (isTold(overtaken) && !isTold(last))
      if (!isUndone || last !== newest.get(turn)) return
      await sendNewest(turn, () => send(deviceId, last)).catch(() => {})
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
      const turn = turnOf(deviceId, propertyId)
      newest.set(turn, { propertyId, value })
      return sendNewest(turn, () => send(deviceId, { propertyId, value }))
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
    if (!hasSucceeded(reply)) throw new Error(reply.msg ?? '')
    void readQuietly(deviceId)
    return reply
  }

  return { writeDeviceProperty, callFunction }
}

export type DeviceOrders = ReturnType<typeof createDeviceOrders>
