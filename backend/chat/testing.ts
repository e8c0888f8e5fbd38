import { expect } from 'vitest'
import WebSocket from 'ws'
import type { IncomingFrame } from '../../app/data/chat/frames'

/** Connects to the chat like a phone does. `frames` contains all messages that the websocket has received. */
export async function connectPhone({ url }: { url: string }, token: string) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/api/pet/chat/ws/${token}`)
  const frames: IncomingFrame[] = []
  socket.on('message', (text) => frames.push(JSON.parse(String(text))))
  await expect.poll(() => frames.map(({ type }) => type)).toEqual(['points_update'])
  return {
    frames,
    socket,
    close: () => socket.close(),
    sendText: (conversationId: unknown, clientMessageId: string, content: string) =>
      socket.send(JSON.stringify({ type: 'chat_message', data: { conversationId, clientMessageId, content } })),
    /** Waits until `count` frames of this type have arrived. */
    waitForFrames: (type: IncomingFrame['type'], count = 1) =>
      expect.poll(() => frames.filter((frame) => frame.type === type)).toHaveLength(count),
  }
}
