import { isConnected, onNetworkChange } from './network'

export interface SocketHandlers {
  open?: () => void
  message?: (text: string) => void
  error?: () => void
  close?: (code: number) => void
}

export interface Socket {
  /** Sends a text. Returns false if the connection is closed or broken. */
  send(text: string): boolean
  close(code?: number, reason?: string): void
}

/** Close code for a lost network. It is specific to this app. The standard code 1000 would mean a normal end. */
const NETWORK_LOST = 4000

/** Opens a websocket. After a call of `close()` no handler runs any more, except the one for the `close` event. */
export function connectSocket(url: string, handlers: SocketHandlers): Socket {
  const socket = new WebSocket(url)
  socket.onopen = () => handlers.open?.()
  socket.onmessage = ({ data }) => handlers.message?.(String(data))
  socket.onerror = () => handlers.error?.()
  // Closes the socket when the network is lost, because browsers may notice a lost connection only after minutes.
  const closeIfOffline = () => isConnected() || socket.close(NETWORK_LOST)
  const removeNetworkListener = onNetworkChange(closeIfOffline)
  socket.onclose = ({ code }) => {
    removeNetworkListener()
    handlers.close?.(code)
  }
  closeIfOffline()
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
