import { setImmediate } from 'node:timers/promises'
import type { WebSocket } from '@fastify/websocket'
import { countFor } from './pace'
import { createTurns } from './turns'

const MOST_SOCKETS = 10
/** Bytes that may wait to be sent to one phone. A phone that reads less has lost its network, or means harm. */
const MOST_WAITING = 1024 * 1024

const PERIOD = 2000
/** So many characters more count as one more frame. */
const LONG = 1000

/** Users take turns: when somebody sends a thousand frames at once, the others wait for one of them, not for all. */
const inTurn = createTurns(1)

/** The websockets of one kind that users have open just now. Of each user `mostFrames` are heard in two seconds. */
export function openSockets(mostFrames: number) {
  const sockets = new Map<number, Set<WebSocket>>()
  const countFrames = countFor(PERIOD)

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
      socket.on('message', (frame) => {
        const text = String(frame)
        void inTurn(String(userId), () => setImmediate().then(() => hear(text)))
        if (countFrames(userId, 1 + text.length / LONG) < mostFrames || socket.isPaused) return
        // The rest waits on the phone: none of it is lost.
        socket.pause()
        setTimeout(() => socket.resume(), PERIOD).unref()
      })
      if (mine.size > MOST_SOCKETS) [...mine][0]!.terminate()
    },
  }
}

export function sendFrame(socket: WebSocket, frame: string) {
  if (socket.bufferedAmount > MOST_WAITING) socket.terminate()
  else socket.send(frame)
}
