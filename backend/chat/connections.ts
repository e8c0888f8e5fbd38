import type { WebSocket } from '@fastify/websocket'
import type { IncomingFrame } from '../../app/data/chat/frames'
import type { Store } from '../core/store'

/** The phones on which a user is connected just now. */
export function openConnections(store: Store) {
  const sockets = new Map<number, Set<WebSocket>>()

  return {
    add(userId: number, socket: WebSocket) {
      const mine = sockets.get(userId) ?? new Set()
      sockets.set(userId, mine.add(socket))
      socket.on('close', () => {
        mine.delete(socket)
        if (!mine.size) sockets.delete(userId)
      })
    },

    /** Sends once all that was changed by now is on disk: nobody hears of what was not saved. */
    send(userId: number, ...frames: IncomingFrame[]) {
      const sendNow = () => {
        for (const socket of sockets.get(userId) ?? []) for (const frame of frames) socket.send(JSON.stringify(frame))
      }
      store.saved().then(sendNow, () => {})
    },

    users: () => [...sockets.keys()],

    close(userId: number) {
      for (const socket of sockets.get(userId) ?? []) socket.close()
    },
  }
}

export type Connections = ReturnType<typeof openConnections>
