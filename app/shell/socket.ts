import { isConnected, onNetworkChange } from './network'

export interface SocketHandlers {
  open?: () => void
  message?: (text: string) => void
  error?: () => void
  close?: (code: number) => void
}

export interface Socket {
  /** False when the connection can no longer carry it. */
  send(text: string): boolean
  close(code?: number, reason?: string): void
}

/** A close code of our own; 1000 would say that all is well. */
const NETWORK_LOST = 4000

/** Opens a websocket. After `close` none of the handlers is called again, except `close` itself. */
export function connectSocket(url: string, handlers: SocketHandlers): Socket {
  const socket = new WebSocket(url)
  socket.onopen = () => handlers.open?.()
  socket.onmessage = ({ data }) => handlers.message?.(String(data))
  socket.onerror = () => handlers.error?.()
  // Without a network the other end would go silent for minutes before anybody noticed.
  const endWithNetwork = () => isConnected() || socket.close(NETWORK_LOST)
  const stopWatching = onNetworkChange(endWithNetwork)
  socket.onclose = ({ code }) => {
    stopWatching()
    handlers.close?.(code)
  }
  endWithNetwork()
  return {
    send(text) {
      if (socket.readyState !== WebSocket.OPEN || !isConnected()) return false
      socket.send(text)
      return true
    },
    close(code = 1000, reason = '') {
      socket.onopen = socket.onmessage = socket.onerror = null
      socket.close(code, reason)
    },
  }
}
