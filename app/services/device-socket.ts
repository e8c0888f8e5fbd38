import { log } from '../shell/log'
import { isConnected, onNetworkChange } from '../shell/network'
import { connectSocket, type Socket } from '../shell/socket'
import { DEVICE } from './endpoints/devices'
import { getWebSocketBaseUrl } from './environment'
import { request } from './request'

const LOG_SOURCE = 'services/device-socket'
const MAX_RETRY_DELAY = 30_000

const TOPICS = { event: 'message/event/**', property: 'properties/**', online: 'online', offline: 'offline' }
type TopicKind = keyof typeof TOPICS

interface SocketDevice {
  id: string
  productId: string
}

interface Handlers {
  /** Called when a connection has opened. From then on alarms are received. */
  onConnected: () => void
  /** Called with each frame that the backend sends, as JSON text. */
  onMessage: (text: string) => void
}

/**
 * Creates a WebSocket connection that receives the states and alarms of devices. After `connect` it reconnects without
 * limit until `disconnect`, because no alarm may be missed.
 */
export function createDeviceSocket(handlers: Handlers) {
  let ws: Socket | null = null
  let wsConnected = false
  /** Failed attempts since the last successful connection. */
  let wsReconnectCount = 0
  let wsReconnectTimer: ReturnType<typeof setTimeout> | undefined
  /** Number of the latest attempt to connect. Events that belong to an earlier attempt are ignored. */
  let latestAttempt = 0
  let followedDevices: readonly SocketDevice[] = []
  let stopWatchingNetwork: (() => void) | undefined

  function closeSocket(): void {
    latestAttempt++
    clearTimeout(wsReconnectTimer)
    wsReconnectTimer = undefined
    wsConnected = false
    ws?.close(1000, '正常关闭')
    ws = null
  }

  function attemptReconnect(): void {
    closeSocket()
    wsReconnectCount++
    wsReconnectTimer = setTimeout(connect, Math.min(1000 * 2 ** wsReconnectCount, MAX_RETRY_DELAY))
  }

  async function connect(): Promise<void> {
    closeSocket()
    const attempt = latestAttempt
    const isLatestAttempt = () => attempt === latestAttempt
    const token = await request<string>({ url: DEVICE.GET_WS_TOKEN }).catch((failure) => {
      log('warn', LOG_SOURCE, '获取WebSocket token失败:', failure)
      return null
    })
    if (!isLatestAttempt()) return
    const base = getWebSocketBaseUrl().replace(/\/$/, '')
    if (!token?.data || !base) return attemptReconnect()

    function subscribeToFollowedDevices() {
      if (!isLatestAttempt()) return
      wsConnected = true
      wsReconnectCount = 0
      for (const device of followedDevices) sendSubscription('sub', device, ['event', 'online', 'offline'])
      handlers.onConnected()
    }
    function reconnectUnlessClosedNormally(code: number) {
      if (!isLatestAttempt()) return
      if (code === 1000) closeSocket()
      else attemptReconnect()
    }
    const reconnectAfterError = () => void (isLatestAttempt() && attemptReconnect())
    const passFrameToHandler = (text: string) => void (isLatestAttempt() && handlers.onMessage(text))
    try {
      // The URL contains the token, so it must not be logged. Errors may include the URL.
      ws = connectSocket(`${base}/messaging/${token.data}`, {
        open: subscribeToFollowedDevices,
        message: passFrameToHandler,
        error: reconnectAfterError,
        close: reconnectUnlessClosedNormally,
      })
    } catch {
      log('error', LOG_SOURCE, 'WebSocket连接失败')
      attemptReconnect()
    }
  }

  function sendSubscription(type: 'sub' | 'unsub', { id, productId }: SocketDevice, topics: TopicKind[]): void {
    if (!id || !productId) return
    for (const topic of topics) {
      if (!ws || !wsConnected) return
      const frame = {
        id: `${topic}-${type}-${id}-${Date.now()}`,
        topic: `/device/${productId}/${id}/${TOPICS[topic]}`,
        type,
      }
      if (!ws.send(JSON.stringify(frame))) attemptReconnect()
    }
  }

  return {
    /**
     * Connects, also when a connection seems to be open, because it may be dead. Resolves when the attempt has started
     * or failed, not when the connection is open.
     */
    connect(): Promise<void> {
      wsReconnectCount = 0
      // Reconnects as soon as the network is back, instead of waiting for the retry timer.
      stopWatchingNetwork ??= onNetworkChange(() => void (isConnected() && wsReconnectTimer && connect()))
      return connect()
    },

    disconnect(): void {
      stopWatchingNetwork?.()
      stopWatchingNetwork = undefined
      closeSocket()
    },

    /** Subscribes to these devices, and unsubscribes from all others. */
    setFollowedDevices(devices: readonly SocketDevice[]): void {
      const hasDevice = (list: readonly SocketDevice[], deviceId: string) => list.some(({ id }) => id === deviceId)
      const removed = followedDevices.filter(({ id }) => !hasDevice(devices, id))
      const added = devices.filter(({ id }) => !hasDevice(followedDevices, id))
      followedDevices = devices
      for (const device of removed) sendSubscription('unsub', device, ['event', 'property', 'online', 'offline'])
      for (const device of added) sendSubscription('sub', device, ['event', 'online', 'offline'])
    },
  }
}
