import { toAbsoluteSampleUrls, toRelativeSampleUrls } from './native/sample-urls'
import { connectSocket as connectBrowserSocket } from './socket.ts'
import type * as Browser from './socket.ts'

export * from './socket.ts'

export const connectSocket: typeof Browser.connectSocket = (url, { message, ...handlers }) => {
  const socket = connectBrowserSocket(url, { ...handlers, message: (text) => message?.(toAbsoluteSampleUrls(text)) })
  return { ...socket, send: (text) => socket.send(toRelativeSampleUrls(text)) }
}
