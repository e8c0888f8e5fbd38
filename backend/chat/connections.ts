import type { WebSocket } from '@fastify/websocket'
import type { IncomingFrame } from '../../app/data/chat/frames'

/** The phones on which a user is connected just now. */
export function openConnections() {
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

    send(userId: number, ...frames: IncomingFrame[]) {
      for (const socket of sockets.get(userId) ?? []) for (const frame of frames) socket.send(JSON.stringify(frame))
    },

    users: () => [...sockets.keys()],

    close(userId: number) {
      for (const socket of sockets.get(userId) ?? []) socket.close()
    },
  }
}

export type Connections = ReturnType<typeof openConnections>
