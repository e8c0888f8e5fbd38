import { setImmediate } from 'node:timers/promises'
import type { WebSocket } from '@fastify/websocket'
import { createRateCounter } from './rate-counter'
import { createFairQueue } from './fair-queue'

/** Maximum number of open websockets of one user. */
const MAX_SOCKETS = 10
/**
 * Maximum size of the data that waits to be sent to one phone, in bytes. With more, the websocket is closed, because
 * the phone has lost its network or doesn't read on purpose.
 */
const MAX_UNSENT_BYTES = 1024 * 1024

/** Period in which the messages of a user are counted. */
const PERIOD_MS = 2000
/** After this many characters a message counts as one more message. */
const CHARACTERS_PER_FRAME = 1000

/** Processes one message of each user in turn, so that a user who sends a thousand at once doesn't delay the others. */
const runInTurn = createFairQueue(1)

/**
 * Keeps the open websockets of all users, for one purpose such as the chat. If a user sends more than `maxFrames`
 * messages in two seconds, the others are read later.
 */
export function createSocketRegistry(maxFrames: number) {
  const socketsByUser = new Map<number, Set<WebSocket>>()
  const countFrames = createRateCounter(PERIOD_MS)

  return {
    getSockets: (userId: number) => [...(socketsByUser.get(userId) ?? [])],
    getConnectedUserIds: () => [...socketsByUser.keys()],

    /**
     * Adds a websocket and calls `onFrame` for each message. If the user has too many, the oldest one is closed,
     * because it may belong to a phone that has lost its network.
     */
    addSocket(userId: number, socket: WebSocket, onFrame: (frame: string) => void) {
      const userSockets = socketsByUser.get(userId) ?? new Set()
      socketsByUser.set(userId, userSockets.add(socket))
      socket.on('close', () => {
        userSockets.delete(socket)
        if (!userSockets.size && socketsByUser.get(userId) === userSockets) socketsByUser.delete(userId)
      })
      socket.on('message', (frame) => {
        const text = String(frame)
        void runInTurn(String(userId), () => setImmediate().then(() => onFrame(text)))
        if (countFrames(userId, 1 + text.length / CHARACTERS_PER_FRAME) < maxFrames || socket.isPaused) return
        // The other messages wait on the phone, so none is lost.
        socket.pause()
        setTimeout(() => socket.resume(), PERIOD_MS).unref()
      })
      if (userSockets.size > MAX_SOCKETS) [...userSockets][0]!.terminate()
    },
  }
}

/** Sends a message, or closes the websocket if too much data is waiting already. */
export function sendFrame(socket: WebSocket, frame: string) {
  if (socket.bufferedAmount > MAX_UNSENT_BYTES) socket.terminate()
  else socket.send(frame)
}
