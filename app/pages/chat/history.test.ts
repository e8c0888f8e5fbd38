import { beforeEach, expect, test } from 'vitest'
import { chatCache } from '../../services/chat-cache'
import { toChatMessage } from '../../services/chat-message'
import { createChatHistory, type RequestPage } from './history'

const CHAT = '7'
const COUNT = 250
const told = (id: number) =>
  ({
    id,
    conversationId: 7,
    messageType: 'TEXT',
    content: `第${id}句`,
    senderType: 'PET',
    senderId: 3,
    sendTime: id,
    status: 'SUCCESS',
  }) as const

/** What the backend has, oldest first. */
let all: ReturnType<typeof told>[]
let asked: number[]
const getPage: RequestPage = async (_, { pageNo, pageSize }) => {
  asked.push(pageNo)
  const list = all.toReversed().slice((pageNo - 1) * pageSize, pageNo * pageSize)
  return { code: 0, data: { list, total: all.length } }
}
const open = () => createChatHistory(CHAT, getPage, () => false)
const seen = (history: ReturnType<typeof open>) => history.messages.value.map(({ id }) => id)
const ids = (from: number, to = COUNT) => all.slice(from - 1, to).map(({ id }) => `msg_${id}`)
const unsent = {
  ...toChatMessage({ ...told(1), senderType: 'USER', clientMessageId: 'local_5' }, CHAT),
  status: 'sending' as const,
}

beforeEach(() => {
  asked = []
  all = Array.from({ length: COUNT }, (_, place) => told(place + 1))
})

test.each([
  ['a phone that has nothing begins with the newest page', 0, 0, 231, [1]],
  ['a few missing messages are found', 150, 215, 151, [1, 2]],
  ['after a long absence the chat begins anew, without a gap', 100, 140, 151, [1, 2, 3, 4, 5]],
])('%s', async (_, from, to, first, pages) => {
  chatCache.replaceMessages(CHAT, [...all.slice(from, to).map((one) => toChatMessage(one, CHAT)), unsent])
  const history = open()
  expect(seen(history)).toEqual([...ids(from + 1, to), unsent.id])
  expect(await history.loadMissedMessages()).toBe(true)
  expect([seen(history), asked]).toEqual([[...ids(first), unsent.id], pages])
  expect(chatCache.getMessages(CHAT).map(({ id }) => id)).toEqual(seen(history))
})

test('older pages follow without gaps or repeats, whatever is said meanwhile', async () => {
  const history = open()
  await history.loadMissedMessages()
  while (history.hasMore.value) {
    await history.loadMore()
    // Shifts what lies on each page.
    const next = told(all.length + 1)
    all.push(next)
    history.addMessages([toChatMessage(next, CHAT)])
  }
  expect(seen(history)).toEqual(ids(1, all.length))
})

test('what was cleared away does not come back', async () => {
  chatCache.addMessage(CHAT, toChatMessage(all[COUNT - 4]!, CHAT))
  chatCache.clearHistory(CHAT)
  const history = open()
  await history.loadMissedMessages()
  await history.loadMore()
  expect([seen(history), history.hasMore.value]).toEqual([ids(COUNT - 2), false])
})
