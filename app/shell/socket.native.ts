import { fromBackend, toBackend } from './native/samples'
import { connectSocket as connect } from './socket.ts'
import type * as Browser from './socket.ts'

export * from './socket.ts'

export const connectSocket: typeof Browser.connectSocket = (url, { message, ...handlers }) => {
  const socket = connect(url, { ...handlers, message: (text) => message?.(fromBackend(text)) })
  return { ...socket, send: (text) => socket.send(toBackend(text)) }
}
