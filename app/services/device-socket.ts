import { log } from '../shell/log'
import { connectSocket, type Socket } from '../shell/socket'
import { API_ENDPOINTS } from './endpoints'
import { getWebSocketBaseUrl } from './environment'
import { request } from './request'

const PLACE = 'services/device-socket'
const wsMaxReconnect = 5
const LONGEST_WAIT = 30_000
/** What belongs to a fresh connection settles first. */
const SETTLE = 100

const TOPICS = { event: 'message/event/**', property: 'properties/**', online: 'online', offline: 'offline' }
type TopicKind = keyof typeof TOPICS

interface SocketDevice {
  id: string
  productId: string
}

interface Handlers {
  /** Subscribe here: a new connection knows nothing of the old one's topics. */
  open: () => void
  message: (text: string) => void
}

/** A connection over which devices report, kept up until it is closed. Whatever a replaced one still says is ignored. */
export function createDeviceSocket(handlers: Handlers) {
  let ws: Socket | null = null
  let wsConnected = false
  /** Tries since the last connection that stood. */
  let wsReconnectCount = 0
  let wsReconnectTimer: ReturnType<typeof setTimeout> | undefined
  /** Counts connects; each belongs to its number and ends with it. */
  let newest = 0
  let subscribed: SocketDevice | null = null

  function disconnect(): void {
    newest++
    clearTimeout(wsReconnectTimer)
    const old = ws
    drop()
    old?.close(1000, '正常关闭')
  }

  function drop(): void {
    ws = null
    wsConnected = false
    subscribed = null
  }

  /** A connection that failed may say so twice, as error and as close: after the first it is no longer the newest. */
  function attemptReconnect(): void {
    disconnect()
    if (wsReconnectCount >= wsMaxReconnect) return log('warn', PLACE, 'WebSocket重连次数已达上限')
    wsReconnectCount++
    wsReconnectTimer = setTimeout(() => void connect(true), Math.min(1000 * 2 ** wsReconnectCount, LONGEST_WAIT))
  }

  async function connect(isRetry = false): Promise<void> {
    disconnect()
    const number = newest
    const isNewest = () => number === newest
    const token = await request<string>({ url: API_ENDPOINTS.DEVICE.GET_WS_TOKEN }).catch((failure) => {
      log('warn', PLACE, '获取WebSocket token失败:', failure)
      return null
    })
    if (!isNewest()) return
    const base = getWebSocketBaseUrl().replace(/\/$/, '')
    if (!token?.data || !base) {
      // A network that fails may come back; a backend that gives no token has its reasons.
      if (isRetry || !token) attemptReconnect()
      return
    }
    try {
      // The address carries the token: it is never logged, nor is an error that may quote it.
      ws = connectSocket(`${base}/messaging/${token.data}`, {
        open() {
          if (!isNewest()) return
          wsConnected = true
          wsReconnectCount = 0
          setTimeout(() => isNewest() && handlers.open(), SETTLE)
        },
        message: (text) => isNewest() && handlers.message(text),
        error: () => isNewest() && attemptReconnect(),
        close(code) {
          if (!isNewest()) return
          if (code === 1000) drop()
          else attemptReconnect()
        },
      })
    } catch {
      log('error', PLACE, 'WebSocket连接失败')
      attemptReconnect()
    }
  }

  function send(type: 'sub' | 'unsub', device: SocketDevice, kinds: TopicKind[]): void {
    for (const kind of kinds) {
      if (!ws || !wsConnected) return
      const id = `${kind}-${type}-${device.id}-${Date.now()}`
      const topic = `/device/${device.productId}/${device.id}/${TOPICS[kind]}`
      if (!ws.send(JSON.stringify({ id, topic, type }))) attemptReconnect()
    }
  }

  return {
    connect: () => connect(),
    disconnect,
    isOpen: () => wsConnected,

    /** Follows this device and no other. */
    subscribeDevice({ id, productId }: SocketDevice): void {
      if (!wsConnected || !id || !productId || subscribed?.id === id) return
      if (subscribed) send('unsub', subscribed, ['event', 'property', 'online', 'offline'])
      subscribed = { id, productId }
      send('sub', subscribed, ['event', 'online', 'offline'])
    },
  }
}
