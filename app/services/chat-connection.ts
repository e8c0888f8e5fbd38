import { log } from '../shell/log'
import { connectSocket, type Socket } from '../shell/socket'
import { getWebSocketBaseUrl } from './environment'
import { refreshAccessToken } from './request'
import { getAccessToken, onSessionBegin, onSessionEnd } from './session'

/** Close code of a backend that does not know the token. */
const TOKEN_REFUSED = 1008
const MOST_TRIES = 10
const LONGEST_WAIT = 30_000

let socket: Socket | null = null
let isOpen = false
/** Tries since the last connection that stood. */
let tries = 0
let nextTry: ReturnType<typeof setTimeout> | undefined

function connect(): void {
  clearTimeout(nextTry)
  const token = getAccessToken()
  if (socket || !token) return
  // The address carries the token: it is never logged, nor is an error that may quote it.
  const url = `${getWebSocketBaseUrl().replace(/\/$/, '')}/pet/chat/ws/${token}`
  try {
    const opened = connectSocket(url, {
      open: () => void (isOpen = true),
      async close(code) {
        if (socket !== opened) return
        const isRefused = code === TOKEN_REFUSED
        if (isOpen && !isRefused) tries = 0
        drop()
        if (isRefused && token === getAccessToken()) await refreshAccessToken()
        retry()
      },
    })
    socket = opened
  } catch {
    log('error', 'services/chat-connection', 'WebSocket连接失败')
  }
}

function drop(): void {
  socket = null
  isOpen = false
}

function retry(): void {
  if (tries >= MOST_TRIES) return log('warn', 'services/chat-connection', 'WebSocket重连次数已达上限')
  tries++
  nextTry = setTimeout(connect, Math.min(1000 * 2 ** tries, LONGEST_WAIT))
}

function disconnect(): void {
  clearTimeout(nextTry)
  const old = socket
  drop()
  old?.close()
}

function connectAnew(): void {
  tries = 0
  connect()
}

/** The app's one connection for chat messages; it lives as long as a user is signed in. */
export const chatWebSocketManager = {
  init: connectAnew,
  onAppShow(): void {
    if (isOpen) socket?.send(JSON.stringify({ type: 'heartbeat', data: { timestamp: Date.now() } }))
    else connectAnew()
  },
  /** The connection itself stays open in the background. */
  onAppHide: (): void => clearTimeout(nextTry),
}

onSessionBegin(connectAnew)
onSessionEnd(disconnect)
