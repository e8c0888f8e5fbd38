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

async function getWebSocketToken(): Promise<string | null> {
  try {
    const { data } = await request<string>({ url: API_ENDPOINTS.DEVICE.GET_WS_TOKEN })
    return data || null
  } catch (error) {
    log('warn', PLACE, '获取WebSocket token失败:', error)
    return null
  }
}

const TOPICS = { event: 'message/event/**', property: 'properties/**', online: 'online', offline: 'offline' }
type TopicKind = keyof typeof TOPICS

export interface DeviceSocketHandlers {
  /** Subscribe here: a new connection knows nothing of the old one's topics. */
  open: () => void
  message: (text: string) => void
}

/** A connection over which devices report, kept up until it is closed. Whatever a replaced one still says is ignored. */
export function createDeviceSocket(handlers: DeviceSocketHandlers) {
  let ws: Socket | null = null
  let wsConnected = false
  /** Tries since the last connection that stood. */
  let wsReconnectCount = 0
  let wsReconnectTimer: ReturnType<typeof setTimeout> | undefined
  /** Counts connects; each belongs to its number and ends with it. */
  let newest = 0
  /** Device id → product id. */
  const subscribed = new Map<string, string>()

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
    subscribed.clear()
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
    const token = await getWebSocketToken()
    if (!isNewest()) return
    const base = getWebSocketBaseUrl().replace(/\/$/, '')
    if (!token || !base) {
      // The network that broke the connection may be gone for the token as well.
      if (isRetry) attemptReconnect()
      return
    }
    try {
      // The address carries the token: it is never logged, nor is an error that may quote it.
      ws = connectSocket(`${base}/messaging/${token}`, {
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

  function send(kind: TopicKind, type: 'sub' | 'unsub', deviceId: string, productId: string): void {
    if (!ws || !wsConnected) return
    const id = `${kind}-${type}-${deviceId}-${Date.now()}`
    const topic = `/device/${productId}/${deviceId}/${TOPICS[kind]}`
    if (!ws.send(JSON.stringify({ id, topic, type }))) attemptReconnect()
  }

  return {
    connect: () => connect(),
    disconnect,
    isOpen: () => wsConnected,

    /** Follows this device and no other. */
    subscribeDevice({ id, productId }: { id: string; productId: string }): void {
      if (!wsConnected || !id || !productId || subscribed.has(id)) return
      for (const [old, oldProduct] of [...subscribed]) {
        subscribed.delete(old)
        for (const kind of ['event', 'property', 'online', 'offline'] as const) send(kind, 'unsub', old, oldProduct)
      }
      subscribed.set(id, productId)
      for (const kind of ['event', 'online', 'offline'] as const) send(kind, 'sub', id, productId)
    },
  }
}
