import { vi } from 'vitest'

/** Stands in for the browser's websocket; the test plays the other end. */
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
  open() {
    this.readyState = 1
    this.onopen?.()
  }
  close(code = 1006) {
    this.readyState = 3
    this.onclose?.({ code })
  }
  send(text: string) {
    this.sent.push(text)
  }
  say(type: string, data: object) {
    this.onmessage?.({ data: JSON.stringify({ type, data }) })
  }
  /** The frames of one kind that the app has sent. */
  heard = (type: string) =>
    this.sent.map((text) => JSON.parse(text)).flatMap((one) => (one.type === type ? [one.data] : []))
}

let sockets: FakeSocket[] = []

/** Answers the list to which every connection of the test adds itself. */
export function stubSockets(): FakeSocket[] {
  vi.stubGlobal('WebSocket', FakeSocket)
  return (sockets = [])
}
