import { ref } from 'vue'
import { createDeviceSocket } from '../../../services/device-socket'
import { log } from '../../../shell/log'
import type { DeviceReader } from './device-reader'
import type { DeviceStore } from './device-store'
import { createEventReader, deviceOfTopic, propertiesOf, type DeviceFrame, type DeviceNotice } from './frames'

/** After more refreshes than this with news that the socket has not reported, the socket counts as dead. */
const UNREPORTED = 2

/** What devices report by themselves, over the socket: values, alarms, and that they come and go. */
export function createDeviceNews(
  reader: DeviceReader,
  store: DeviceStore,
  showMessagePopup: (notice: DeviceNotice) => void,
) {
  const noticeOf = createEventReader((deviceId) => {
    const device = reader.findDevice(deviceId)
    return { name: device?.name ?? '', events: reader.modelOf(device).events }
  })
  const connections = ref(0)
  const socket = createDeviceSocket({ open: () => connections.value++, message: handleWebSocketMessage })
  /** The socket has reported values since the last refresh. */
  let hasReported = false
  /** Refreshes with news since the socket last reported values; null while it has never reported any. */
  let unreported: number | null = null

  function handleWebSocketMessage(text: string): void {
    let frame: DeviceFrame
    try {
      frame = JSON.parse(text) as DeviceFrame
    } catch {
      return log('warn', 'space-detail/device-news', '无法解析的设备消息')
    }
    const topic = typeof frame?.topic === 'string' ? frame.topic : ''
    const deviceId = deviceOfTopic(topic)
    if (topic.includes('/event/')) {
      const notice = noticeOf(frame)
      if (notice) showMessagePopup(notice)
    } else if (!deviceId || !reader.findDevice(deviceId)) return
    else if (/\/(online|offline)/.test(topic)) {
      reader.setStates(new Map([[deviceId, topic.includes('/online') ? 'online' : 'offline']]))
    } else if (topic.includes('/properties/')) {
      const properties = propertiesOf(frame)
      if (!properties) return
      hasReported = true
      store.report(deviceId, properties)
    }
  }

  function connect(): void {
    unreported = null
    void socket.connect()
  }

  return {
    /** How many there were: what was raised before the last began may not have been heard. */
    connections,
    connect,
    follow: socket.setFollowedDevices,
    disconnect: socket.disconnect,

    /**
     * To be called at each refresh. Connects anew when the socket used to report values and no longer does, though
     * there is news: it only seems to be open. Where it never reports any values its silence means nothing.
     */
    check(): void {
      if (hasReported) unreported = 0
      else if (reader.takeNews() && unreported !== null && ++unreported > UNREPORTED) connect()
      hasReported = false
    },
  }
}
