import { afterEach, expect, test, vi } from 'vitest'
import { simulatedPhone } from './simulated-phone'
import { connectSocket } from './socket'

afterEach(() => {
  simulatedPhone.network = null
  vi.unstubAllGlobals()
})

/** A websocket that is open at once. Like in browsers, a message may still arrive while it is closing. */
class OpenSocket {
  static OPEN = 1
  readyState = 1
  send = (text: string) => void sent.push(text)
  onmessage?: ((event: { data: string }) => void) | null
  onclose?: (event: { code: number }) => void
  close(code: number) {
    this.onmessage?.({ data: 'late' })
    this.onclose?.({ code })
  }
}
const sent: string[] = []

function connect() {
  const events: unknown[] = []
  const socket = connectSocket('ws://a.example', {
    message: (text) => events.push(text),
    close: (code) => events.push(code),
  })
  return { socket, heard: events }
}

test('closes the connection when the network is lost, and sends nothing after that', () => {
  vi.stubGlobal('WebSocket', OpenSocket)
  const { socket, heard } = connect()
  expect(socket.send('a')).toBe(true)
  simulatedPhone.network = 'none'
  expect(heard).toEqual(['late', 4000])
  expect(socket.send('b')).toBe(false)
  expect(sent).toEqual(['a'])
})

test('ignores messages that arrive after closing', () => {
  vi.stubGlobal('WebSocket', OpenSocket)
  const { socket, heard } = connect()
  socket.close()
  expect(heard).toEqual([1000])
  simulatedPhone.network = 'none'
  expect(heard).toEqual([1000])
})
