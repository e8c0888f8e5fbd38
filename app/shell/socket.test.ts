import { afterEach, expect, test, vi } from 'vitest'
import { simulatedPhone } from './simulated-phone'
import { connectSocket } from './socket'

afterEach(() => {
  simulatedPhone.network = null
  vi.unstubAllGlobals()
})

/** Open at once; closes as a browser's does, and can still deliver what was on its way. */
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
  const heard: unknown[] = []
  const socket = connectSocket('ws://a.example', {
    message: (text) => heard.push(text),
    close: (code) => heard.push(code),
  })
  return { socket, heard }
}

test('a connection ends with the network, and one without a network sends nothing', () => {
  vi.stubGlobal('WebSocket', OpenSocket)
  const { socket, heard } = connect()
  expect(socket.send('a')).toBe(true)
  simulatedPhone.network = 'none'
  expect(heard).toEqual(['late', 4000])
  expect(socket.send('b')).toBe(false)
  expect(sent).toEqual(['a'])
})

test('whoever closes a connection hears no late message', () => {
  vi.stubGlobal('WebSocket', OpenSocket)
  const { socket, heard } = connect()
  socket.close()
  expect(heard).toEqual([1000])
  simulatedPhone.network = 'none'
  expect(heard).toEqual([1000])
})
