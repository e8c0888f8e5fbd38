import { expect } from 'vitest'
import WebSocket from 'ws'
import type { IncomingFrame } from '../../app/data/chat/frames'

/** A phone that is connected, with all that it has been told. */
export async function connectPhone({ url }: { url: string }, token: string) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/api/pet/chat/ws/${token}`)
  const frames: IncomingFrame[] = []
  socket.on('message', (text) => frames.push(JSON.parse(String(text))))
  await expect.poll(() => frames.map(({ type }) => type)).toEqual(['points_update'])
  return {
    frames,
    socket,
    close: () => socket.close(),
    write: (conversationId: unknown, clientMessageId: string, content: string) =>
      socket.send(JSON.stringify({ type: 'chat_message', data: { conversationId, clientMessageId, content } })),
    /** Resolves with the frames so far once there are so many of a kind. */
    until: (type: IncomingFrame['type'], count = 1) =>
      expect.poll(() => frames.filter((one) => one.type === type)).toHaveLength(count),
  }
}
