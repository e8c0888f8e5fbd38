import { expect, test } from 'vitest'
import { mergeMessages, toChatMessage } from './chat-message'

const serverMessage = { clientMessageId: 'local_1', content: '吃饭了', senderType: 'USER', sendTime: 5 }
const sentMessage = toChatMessage({ ...serverMessage, id: 51 }, '7')
const failedMessage = toChatMessage({ ...serverMessage, id: 'failed_local_1', status: 'FAILED' }, '7')

test('changes a message from failed to sent, but never from sent to failed', () => {
  expect(mergeMessages([failedMessage], [sentMessage])).toMatchObject([{ status: 'sent', serverId: '51' }])
  // This happens if a message is sent again over a bad connection and refused because the user has no points
  // left.
  for (const status of ['sent', 'apart'] as const) {
    const known = { ...sentMessage, status }
    expect(mergeMessages([known], [failedMessage])).toEqual([known])
  }
})
