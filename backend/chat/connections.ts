import type { IncomingFrame } from '../../app/data/chat/frames'
import { openSockets, sendFrame } from '../core/sockets'
import type { Store } from '../core/store'

/** Texts that have waited for the network come all at once. */
const MOST_FRAMES = 500

/** The phones on which a user is connected just now. */
export function openConnections(store: Store) {
  const { add, of, users } = openSockets(MOST_FRAMES)

  return {
    add,
    users,

    /** Sends once all that was changed by now is on disk: nobody hears of what was not saved. */
    send(userId: number, ...frames: IncomingFrame[]) {
      const sendNow = () => {
        for (const frame of frames.map((one) => JSON.stringify(one)))
          for (const socket of of(userId)) sendFrame(socket, frame)
      }
      store.saved().then(sendNow, () => {})
    },

    close(userId: number) {
      for (const socket of of(userId)) socket.close()
    },
  }
}

export type Connections = ReturnType<typeof openConnections>
