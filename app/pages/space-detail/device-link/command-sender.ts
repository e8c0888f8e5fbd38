import { callDeviceFunction, isOnline, setDeviceProperty } from '../../../data/devices/device'
import { isOutcomeUnknown, hasSucceeded } from '../../../services/reply'
import { createLatestOnlyQueue } from '../../../services/latest-only-queue'
import type { DeviceReader } from './device-reader'
import { isSameValue, type DeviceValueStore } from './device-store'
import { createLampCommandQueue } from './lamp-queue'

type WriteReply = Awaited<ReturnType<typeof setDeviceProperty>>

interface PropertyWrite {
  propertyId: string
  value: unknown
}

/** Writing one of these properties replaces the other, because a light shows either a favourite or another colour. */
const COLOUR_PROPERTIES = ['light_color', 'favorite_color_index']
/** Commands with the same key are sent one after the other. */
const buildCommandQueueKey = (deviceId: string, propertyId: string) =>
  `${deviceId} ${COLOUR_PROPERTIES.includes(propertyId) ? 'colour' : propertyId}`

/**
 * Maximum number of attempts to restore a value that a late request has overwritten. A network that delivers requests
 * late often loses some, too.
 */
const MAX_TRIES = 3

/** Sends commands to devices: writes properties and calls functions. */
export function createCommandSender({ findDevice, tryReadDeviceValues }: DeviceReader, store: DeviceValueStore) {
  const sendLatest = createLatestOnlyQueue<WriteReply>()
  const sendInLampOrder = createLampCommandQueue()
  /** The latest value that the user has chosen, by queue key. */
  const latestWrites = new Map<string, PropertyWrite & { isSent?: boolean }>()

  /**
   * Writes a property. A slow request may reach the device after a newer one and overwrite its value. In that case the
   * newer value is written again.
   */
  async function sendWriteRequest(deviceId: string, { propertyId, value }: PropertyWrite): Promise<WriteReply> {
    const queueKey = buildCommandQueueKey(deviceId, propertyId)
    const thisWrite = latestWrites.get(queueKey)!
    thisWrite.isSent = true
    try {
      const reply = await setDeviceProperty(deviceId, propertyId, value)
      if (!hasSucceeded(reply)) throw new Error(reply.msg ?? '')
      return reply
    } catch (failure) {
      // The user sees an error message for this value, so it must not be restored later.
      thisWrite.isSent = false
      throw failure
    } finally {
      const latestWrite = latestWrites.get(queueKey)!
      if (latestWrite !== thisWrite && latestWrite.isSent)
        await resendLatestValueIfOverwritten(deviceId, { propertyId, value })
    }
  }

  /** Writes the user's latest value again if a late request has overwritten it. */
  async function resendLatestValueIfOverwritten(deviceId: string, lateWrite: PropertyWrite): Promise<void> {
    const queueKey = buildCommandQueueKey(deviceId, lateWrite.propertyId)
    const latestWrite = latestWrites.get(queueKey)!
    const isValueReported = ({ propertyId, value }: PropertyWrite) =>
      isSameValue(propertyId, store.getReportedValue(deviceId, propertyId), value)
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      const wasRead = await tryReadDeviceValues(deviceId)
      const isOverwritten = !wasRead || (isValueReported(lateWrite) && !isValueReported(latestWrite))
      if (!isOverwritten || latestWrite !== latestWrites.get(queueKey)) return
      await sendLatest(queueKey, () => sendWriteRequest(deviceId, latestWrite)).catch(() => {})
    }
  }

  /**
   * Writes a property of a device. Cards show the new value immediately, and the old one again if the device refuses.
   * Rejects with an error message for the user, which may be empty.
   */
  async function writeDeviceProperty(
    propertyId: string,
    value: unknown,
    deviceId: string,
    sideEffects?: Record<string, unknown>,
  ): Promise<WriteReply> {
    if (!deviceId) throw new Error('未选中设备')
    if (!findDevice(deviceId)) throw new Error('设备不存在')
    if (!isOnline(findDevice(deviceId))) throw new Error('设备离线，无法控制')
    const command = store.createPendingCommand(deviceId, propertyId, value, sideEffects)
    function queuePropertyWrite() {
      const queueKey = buildCommandQueueKey(deviceId, propertyId)
      latestWrites.set(queueKey, { propertyId, value })
      return sendLatest(queueKey, () => sendWriteRequest(deviceId, { propertyId, value }))
    }
    try {
      const reply = await sendInLampOrder(deviceId, propertyId, queuePropertyWrite)
      command.markCommandAccepted(reply.data?.[0])
      // Writing one property can change others, for example the colour when another lamp is selected.
      if (!reply.data?.[0]) void tryReadDeviceValues(deviceId)
      return reply
    } catch (failure) {
      // If only the reply was lost, the device may have executed the command. Its values show that.
      const runningRead = isOutcomeUnknown(failure) && tryReadDeviceValues(deviceId)
      if ((await runningRead) && command.areCommandValuesReported()) {
        command.markCommandAccepted()
        return { code: 0 }
      }
      command.markCommandRefused()
      if (!runningRead) void tryReadDeviceValues(deviceId)
      throw failure
    }
  }

  /** Calls a function of a device. Rejects with an error message for the user, which may be empty. */
  async function callFunction(functionId: string, inputs: Record<string, unknown>, deviceId: string) {
    if (!deviceId) throw new Error('请先选择设备')
    const reply = await callDeviceFunction(deviceId, functionId, inputs)
    if (!hasSucceeded(reply)) throw new Error(reply.msg ?? '')
    void tryReadDeviceValues(deviceId)
    return reply
  }

  return { writeDeviceProperty, callFunction }
}

export type CommandSender = ReturnType<typeof createCommandSender>
