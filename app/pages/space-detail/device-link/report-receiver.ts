import { ref } from 'vue'
import { createDeviceSocket } from '../../../services/device-socket'
import { log } from '../../../shell/log'
import type { DeviceReader } from './device-reader'
import type { DeviceValueStore } from './device-store'
import {
  createEventParser,
  findDeviceId,
  findPropertyValues,
  type DeviceFrame,
  type DeviceNotice,
} from './device-events'

/** If more refreshes than this find new values that the websocket hasn't reported, the websocket is considered dead. */
const MAX_UNREPORTED_CHANGES = 2

/** Receives what devices report over a websocket: new values, alarms, and whether they are online. */
export function createReportReceiver(
  reader: DeviceReader,
  store: DeviceValueStore,
  showMessagePopup: (notice: DeviceNotice) => void,
) {
  const toNotice = createEventParser((deviceId) => {
    const device = reader.findDevice(deviceId)
    return { name: device?.name ?? '', events: reader.getThingModel(device).events }
  })
  const connectionCount = ref(0)
  const socket = createDeviceSocket({ onConnected: () => connectionCount.value++, onMessage: handleWebSocketMessage })
  /** Whether the websocket has reported values since the last refresh. */
  let hasReceivedValues = false
  /**
   * Number of refreshes that found new values since the websocket last reported any. Null as long as this connection
   * has never reported values.
   */
  let unreportedChanges: number | null = null

  function handleWebSocketMessage(messageJson: string): void {
    let frame: DeviceFrame
    try {
      frame = JSON.parse(messageJson) as DeviceFrame
    } catch {
      return log('warn', 'space-detail/report-receiver', '无法解析的设备消息')
    }
    const topic = typeof frame?.topic === 'string' ? frame.topic : ''
    const deviceId = findDeviceId(topic)
    if (topic.includes('/event/')) {
      const notice = toNotice(frame)
      if (notice) showMessagePopup(notice)
    } else if (!deviceId || !reader.findDevice(deviceId)) return
    else if (/\/(online|offline)/.test(topic)) {
      reader.setDeviceStates(new Map([[deviceId, topic.includes('/online') ? 'online' : 'offline']]))
    } else if (topic.includes('/properties/')) {
      const properties = findPropertyValues(frame)
      if (!properties) return
      hasReceivedValues = true
      store.setReportedValues(deviceId, properties)
    }
  }

  function openNewWebSocket(): void {
    unreportedChanges = null
    void socket.connect()
  }

  return {
    /**
     * Number of websocket connections so far. When it changes, alarms from the time before the new connection may be
     * missing.
     */
    connectionCount,
    openNewWebSocket,
    followDevices: socket.setFollowedDevices,
    disconnect: socket.disconnect,

    /**
     * Opens a new websocket if the current one no longer reports values although the refreshes find new ones. Such a
     * connection is dead, even if the websocket looks open. A websocket that has never reported values is kept, because
     * the devices may not send any. Call this at each refresh.
     */
    reconnectIfWebSocketIsDead(): void {
      if (hasReceivedValues) unreportedChanges = 0
      else if (
        reader.hasNewValuesSinceLastCall() &&
        unreportedChanges !== null &&
        ++unreportedChanges > MAX_UNREPORTED_CHANGES
      )
        openNewWebSocket()
      hasReceivedValues = false
    },
  }
}
