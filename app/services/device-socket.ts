import { log } from '../shell/log'
import { isConnected, onNetworkChange } from '../shell/network'
import { connectSocket, type Socket } from '../shell/socket'
import { DEVICE } from './endpoints/devices'
import { getWebSocketBaseUrl } from './environment'
import { request } from './request'

const PLACE = 'services/device-socket'
const LONGEST_WAIT = 30_000

const TOPICS = { event: 'message/event/**', property: 'properties/**', online: 'online', offline: 'offline' }
type TopicKind = keyof typeof TOPICS

interface SocketDevice {
  id: string
  productId: string
}

interface Handlers {
  /** From here on alarms are heard. */
  open: () => void
  message: (text: string) => void
}

/**
 * A connection over which devices report. Once asked for it is kept up until `disconnect`, however many tries that takes:
 * it carries alarms. Whatever a replaced connection still says is ignored.
 */
export function createDeviceSocket(handlers: Handlers) {
  let ws: Socket | null = null
  let wsConnected = false
  /** Tries since the last connection that stood. */
  let wsReconnectCount = 0
  let wsReconnectTimer: ReturnType<typeof setTimeout> | undefined
  /** The number of the latest try to connect: what belongs to an earlier one no longer counts. */
  let newest = 0
  /** The devices to follow. */
  let wanted: readonly SocketDevice[] = []
  let stopWatching: (() => void) | undefined

  function drop(): void {
    newest++
    clearTimeout(wsReconnectTimer)
    wsReconnectTimer = undefined
    wsConnected = false
    ws?.close(1000, '正常关闭')
    ws = null
  }

  function attemptReconnect(): void {
    drop()
    wsReconnectCount++
    wsReconnectTimer = setTimeout(connect, Math.min(1000 * 2 ** wsReconnectCount, LONGEST_WAIT))
  }

  async function connect(): Promise<void> {
    drop()
    const number = newest
    const isNewest = () => number === newest
    const token = await request<string>({ url: DEVICE.GET_WS_TOKEN }).catch((failure) => {
      log('warn', PLACE, '获取WebSocket token失败:', failure)
      return null
    })
    if (!isNewest()) return
    const base = getWebSocketBaseUrl().replace(/\/$/, '')
    if (!token?.data || !base) return attemptReconnect()
    try {
      // The address carries the token: it is never logged, nor is an error that may quote it.
      ws = connectSocket(`${base}/messaging/${token.data}`, {
        open() {
          if (!isNewest()) return
          wsConnected = true
          wsReconnectCount = 0
          for (const device of wanted) send('sub', device, ['event', 'online', 'offline'])
          handlers.open()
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

  function send(type: 'sub' | 'unsub', { id, productId }: SocketDevice, kinds: TopicKind[]): void {
    if (!id || !productId) return
    for (const kind of kinds) {
      if (!ws || !wsConnected) return
      const frame = {
        id: `${kind}-${type}-${id}-${Date.now()}`,
        topic: `/device/${productId}/${id}/${TOPICS[kind]}`,
        type,
      }
      if (!ws.send(JSON.stringify(frame))) attemptReconnect()
    }
  }

  return {
    /** Also replaces a connection that may only claim to be open. Settles once there is an answer to it. */
    connect(): Promise<void> {
      wsReconnectCount = 0
      // Nobody waits for half a minute once the network is back.
      stopWatching ??= onNetworkChange(() => void (isConnected() && wsReconnectTimer && connect()))
      return connect()
    },

    disconnect(): void {
      stopWatching?.()
      stopWatching = undefined
      drop()
    },

    /** Hears these devices and no others. */
    follow(devices: readonly SocketDevice[]): void {
      const isIn = (list: readonly SocketDevice[]) => (one: SocketDevice) => list.some(({ id }) => id === one.id)
      const gone = wanted.filter((one) => !isIn(devices)(one))
      const added = devices.filter((one) => !isIn(wanted)(one))
      wanted = devices
      for (const device of gone) send('unsub', device, ['event', 'property', 'online', 'offline'])
      for (const device of added) send('sub', device, ['event', 'online', 'offline'])
    },
  }
}
