import { expect, test } from 'vitest'
import { mergeMessages, toChatMessage } from './chat-message'

const told = { clientMessageId: 'local_1', content: '吃饭了', senderType: 'USER', sendTime: 5 }
const arrived = toChatMessage({ ...told, id: 51 }, '7')
const refused = toChatMessage({ ...told, id: 'failed_local_1', status: 'FAILED' }, '7')

test('what was refused can still arrive; what has arrived does not fail any more', () => {
  expect(mergeMessages([refused], [arrived])).toMatchObject([{ status: 'sent', serverId: '51' }])
  // As when it is sent once more over a bad connection, and refused for lack of points.
  for (const status of ['sent', 'apart'] as const) {
    const known = { ...arrived, status }
    expect(mergeMessages([known], [refused])).toEqual([known])
  }
})
