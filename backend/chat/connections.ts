import type { WebSocket } from '@fastify/websocket'
import type { IncomingFrame } from '../../app/data/chat/frames'
import { openSockets, sendFrame } from '../core/sockets'
import type { Store } from '../core/store'

/** Texts that have waited for the network come all at once. */
const MOST_FRAMES = 500

/** The phones on which a user is connected just now. */
export function openConnections(store: Store) {
  const { add, of, users } = openSockets(MOST_FRAMES)

  /** Sends once all that was changed by now is on disk: nobody hears of what was not saved. */
  function sendTo(phones: () => WebSocket[], frames: IncomingFrame[]) {
    const sendNow = () => {
      for (const frame of frames.map((one) => JSON.stringify(one)))
        for (const socket of phones()) sendFrame(socket, frame)
    }
    store.saved().then(sendNow, () => {})
  }

  return {
    add,
    users,
    send: (userId: number, ...frames: IncomingFrame[]) => sendTo(() => of(userId), frames),

    /** Sends to those phones alone that are connected now: who comes in the middle of something can't make sense of it. */
    audienceOf(userId: number) {
      const phones = of(userId)
      return (...frames: IncomingFrame[]) => sendTo(() => phones, frames)
    },

    close(userId: number) {
      for (const socket of of(userId)) socket.close()
    },
  }
}

export type Connections = ReturnType<typeof openConnections>
