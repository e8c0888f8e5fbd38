import type { WebSocket } from '@fastify/websocket'
import { countFor } from './pace'

const MOST_SOCKETS = 10
/** Bytes that may wait for a phone. One that lets more come together has gone, or means harm. */
const MOST_WAITING = 1024 * 1024

const PERIOD = 10_000

/** The websockets of one kind that users have open just now. A user may say `mostFrames` in ten seconds. */
export function openSockets(mostFrames: number) {
  const sockets = new Map<number, Set<WebSocket>>()
  const countFrame = countFor(PERIOD)

  return {
    of: (userId: number) => [...(sockets.get(userId) ?? [])],
    users: () => [...sockets.keys()],

    /** With one too many the user's oldest ends: it may be of a phone that lost its network. */
    add(userId: number, socket: WebSocket, hear: (frame: string) => void) {
      const mine = sockets.get(userId) ?? new Set()
      sockets.set(userId, mine.add(socket))
      socket.on('close', () => {
        mine.delete(socket)
        if (!mine.size && sockets.get(userId) === mine) sockets.delete(userId)
      })
      socket.on('message', (frame) => (countFrame(userId) > mostFrames ? socket.terminate() : hear(String(frame))))
      if (mine.size > MOST_SOCKETS) [...mine][0]!.terminate()
    },
  }
}

export function sendFrame(socket: WebSocket, frame: string) {
  if (socket.bufferedAmount > MOST_WAITING) socket.terminate()
  else socket.send(frame)
}
