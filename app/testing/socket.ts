import { vi } from 'vitest'

/** Replaces the browser's `WebSocket` in a test, which plays the role of the server. */
export class FakeSocket {
  static OPEN = 1
  readyState = 0
  sent: string[] = []
  onopen?: () => void
  onclose?: (event: { code: number }) => void
  onmessage?: (event: { data: string }) => void
  constructor(readonly url: string) {
    sockets.push(this)
  }
  /** Accepts the connection, as the server does. */
  open() {
    this.readyState = 1
    this.onopen?.()
  }
  /** Ends the connection. The code 1006 means that it was lost. */
  close(code = 1006) {
    this.readyState = 3
    this.onclose?.({ code })
  }
  send(text: string) {
    this.sent.push(text)
  }
  /** Sends a message from the server to the app. */
  sendToApp(type: string, data: object) {
    this.onmessage?.({ data: JSON.stringify({ type, data }) })
  }
  /** Returns the data of all messages of one type that the app has sent. */
  getSentData = (type: string) =>
    this.sent.map((text) => JSON.parse(text)).flatMap((message) => (message.type === type ? [message.data] : []))
}

let sockets: FakeSocket[] = []

/** Replaces `WebSocket` and returns the list of connections. The app's new connections are added to it. */
export function stubSockets(): FakeSocket[] {
  vi.stubGlobal('WebSocket', FakeSocket)
  return (sockets = [])
}
