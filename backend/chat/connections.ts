import type { WebSocket } from '@fastify/websocket'
import type { IncomingFrame } from '../../app/data/chat/frames'
import { createSocketRegistry, sendFrame } from '../core/sockets'
import type { Store } from '../core/store'

/**
 * Maximum number of messages from one user in two seconds. Higher than elsewhere, because a phone sends all waiting
 * messages at once when it is online again.
 */
const MAX_FRAMES = 500

/** Manages the websockets of the chat. A user can be connected with several phones. */
export function createConnections(store: Store) {
  const { addSocket, getSockets, getConnectedUserIds } = createSocketRegistry(MAX_FRAMES)

  /**
   * Sends messages after all current changes are on the disk. If saving fails, they are not sent, because they would
   * report something that was undone.
   */
  function sendFramesAfterSaving(getReceivingSockets: () => WebSocket[], frames: IncomingFrame[]) {
    const sendFramesNow = () => {
      for (const text of frames.map((frame) => JSON.stringify(frame)))
        for (const socket of getReceivingSockets()) sendFrame(socket, text)
    }
    store.waitUntilSaved().then(sendFramesNow, () => {})
  }

  return {
    add: addSocket,
    getUserIds: getConnectedUserIds,
    sendFrames: (userId: number, ...frames: IncomingFrame[]) => sendFramesAfterSaving(() => getSockets(userId), frames),

    /**
     * Creates a function that sends only to the phones that are connected now. Phones that connect in the middle of an
     * answer could not use the rest of it.
     */
    createSenderToCurrentPhones(userId: number) {
      const phones = getSockets(userId)
      return (...frames: IncomingFrame[]) => sendFramesAfterSaving(() => phones, frames)
    },

    closeSockets(userId: number) {
      for (const socket of getSockets(userId)) socket.close()
    },
  }
}

export type Connections = ReturnType<typeof createConnections>
