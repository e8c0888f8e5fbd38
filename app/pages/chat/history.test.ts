import { beforeEach, expect, test } from 'vitest'
import { chatCache } from '../../services/chat-cache'
import { toChatMessage } from '../../services/chat-message'
import { createChatHistory, type RequestPage } from './history'

const CHAT = '7'
const COUNT = 250
const createRecord = (id: number) =>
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

/** The messages that the backend has, oldest first. */
let serverRecords: ReturnType<typeof createRecord>[]
let requestedPages: number[]
const getPage: RequestPage = async (_, { pageNo, pageSize }) => {
  requestedPages.push(pageNo)
  const list = serverRecords.toReversed().slice((pageNo - 1) * pageSize, pageNo * pageSize)
  return { code: 0, data: { list, total: serverRecords.length } }
}
const openHistory = () => createChatHistory(CHAT, getPage, () => false)
const getShownIds = (history: ReturnType<typeof openHistory>) => history.messages.value.map(({ id }) => id)
const getMessageIds = (firstId: number, lastId = COUNT) =>
  serverRecords.slice(firstId - 1, lastId).map(({ id }) => `msg_${id}`)
const unsent = {
  ...toChatMessage({ ...createRecord(1), senderType: 'USER', clientMessageId: 'local_5' }, CHAT),
  status: 'sending' as const,
}

beforeEach(() => {
  requestedPages = []
  serverRecords = Array.from({ length: COUNT }, (_, index) => createRecord(index + 1))
})

test.each([
  ['loads only the newest page if no messages are cached', 0, 0, 231, [1]],
  ['loads a few missing messages', 150, 215, 151, [1, 2]],
  ['drops the cached messages if too many newer ones are missing', 100, 140, 151, [1, 2, 3, 4, 5]],
])('%s', async (_, firstCached, lastCached, firstId, pages) => {
  chatCache.replaceMessages(CHAT, [
    ...serverRecords.slice(firstCached, lastCached).map((record) => toChatMessage(record, CHAT)),
    unsent,
  ])
  const history = openHistory()
  expect(getShownIds(history)).toEqual([...getMessageIds(firstCached + 1, lastCached), unsent.id])
  expect(await history.loadMissedMessages()).toBe(true)
  expect([getShownIds(history), requestedPages]).toEqual([[...getMessageIds(firstId), unsent.id], pages])
  expect(chatCache.getMessages(CHAT).map(({ id }) => id)).toEqual(getShownIds(history))
})

test('loads older pages without gaps or repeated messages while new messages arrive', async () => {
  const history = openHistory()
  await history.loadMissedMessages()
  while (history.hasMore.value) {
    await history.loadMore()
    // A new message moves the others towards later pages.
    const newRecord = createRecord(serverRecords.length + 1)
    serverRecords.push(newRecord)
    history.addMessages([toChatMessage(newRecord, CHAT)])
  }
  expect(getShownIds(history)).toEqual(getMessageIds(1, serverRecords.length))
})

test('does not load messages that the user has cleared', async () => {
  chatCache.addMessage(CHAT, toChatMessage(serverRecords[COUNT - 4]!, CHAT))
  chatCache.clearMessagesPermanently(CHAT)
  const history = openHistory()
  await history.loadMissedMessages()
  await history.loadMore()
  expect([getShownIds(history), history.hasMore.value]).toEqual([getMessageIds(COUNT - 2), false])
})
