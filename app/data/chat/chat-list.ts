import { chatCache, toChatMember, type ChatListItem } from '../../services/chat-cache'
import { chatWebSocketManager, type ChatSocketFrame, type OutgoingMessage } from '../../services/chat-connection'
import { toChatMessage } from '../../services/chat-message'
import { buildDraftKey } from '../../services/session'
import { storage } from '../../shell/storage'
import { formatChatListTime, parseTime } from '../general/time-labels'
import type { ConversationRecord } from './conversation'
import { getMessagePreview } from './message'

/** Converts a conversation from the backend into a row of the chat list. */
export function toChatListItem(record: ConversationRecord): ChatListItem {
  const time = record.lastMessageTime ?? record.createTime
  return {
    id: String(record.id),
    name: record.name,
    avatar: record.avatar ?? '',
    lastMessage: record.lastMessageContent ?? '',
    lastTime: formatChatListTime(time),
    timestamp: parseTime(time)?.getTime() ?? 0,
    unreadCount: record.unreadCount ?? 0,
    chatType: record.conversationType === 'GROUP' ? 'group' : 'single',
    singlePetId: record.singlePetId,
    pinned: record.pinned ?? false,
    isMuted: record.mute ?? false,
    isDraft: false,
    groupMembers: (record.participant ?? record.participants ?? []).map(toChatMember),
  }
}

/**
 * Puts a chat that was just started at the top of the list. If the chat is already in the list, its row is moved and
 * keeps its values.
 */
export function putChatFirst(row: ChatListItem): void {
  const rows = chatCache.getCachedChatList() ?? []
  const knownRow = rows.find(({ id }) => id === row.id)
  chatCache.saveChatListToCache([{ ...row, ...knownRow }, ...rows.filter((other) => other !== knownRow)])
}

/**
 * Removes a chat that the backend has deleted, with its messages and its draft. Returns false if the list didn't
 * contain it.
 */
export function removeChatFromPhone(chatId: string): boolean {
  chatCache.clearMessages(chatId)
  storage.remove(buildDraftKey(`chat_${chatId}`))
  return chatCache.deleteChatItem(chatId)
}

/**
 * Merges the chat list of the backend into the phone's list. Chats may have been read, deleted or started on the phone
 * since the request was sent, or have received messages. These changes are kept. `rowsBeforeRequest` is the phone's
 * list from before the request.
 */
export function mergeServerChats(serverRows: ChatListItem[], rowsBeforeRequest: ChatListItem[] | null): ChatListItem[] {
  const currentRows = chatCache.getCachedChatList() ?? []
  const findRow = (rows: ChatListItem[] | null, id: string) => rows?.find((row) => row.id === id)
  const rows = chatCache.mergeChatLists(currentRows, serverRows).flatMap((row) => {
    const [previousRow, currentRow] = [findRow(rowsBeforeRequest, row.id), findRow(currentRows, row.id)]
    if (previousRow && !currentRow) return []
    if (
      !previousRow ||
      !currentRow ||
      (previousRow.unreadCount === currentRow.unreadCount && previousRow.timestamp === currentRow.timestamp)
    )
      return row
    const { unreadCount, timestamp, lastMessage, lastTime } = currentRow
    return { ...row, unreadCount, timestamp, lastMessage, lastTime }
  })
  const newRows = currentRows.filter(({ id }) => !findRow(rowsBeforeRequest, id) && !findRow(rows, id))
  return [...newRows, ...rows].sort((a, b) => b.timestamp - a.timestamp)
}

/** Time of the last counted message of each chat, by chat id. A message that arrives twice is counted only once. */
const lastCountedTimes = new Map<string, number>()

/** Shows a new message in the phone's chat list, and counts it as unread unless its chat is open. */
function updateChatList(frame: ChatSocketFrame | OutgoingMessage): void {
  if (frame.type !== 'chat_message') return
  const { chatId } = frame.data
  const message = toChatMessage(frame.data, chatId)
  if (message.status === 'failed' || message.timestamp <= (lastCountedTimes.get(chatId) ?? 0)) return
  lastCountedTimes.set(chatId, message.timestamp)
  if (!chatCache.updateChatListLastMessage(chatId, { ...message, content: getMessagePreview(message) })) {
    chatCache.removeLastSyncTime()
  } else if (!message.isMine && chatWebSocketManager.getCurrentChat() !== chatId) {
    const row = chatCache.getCachedChatList()?.find(({ id }) => id === chatId)
    chatCache.updateChatItem(chatId, { unreadCount: (row?.unreadCount ?? 0) + 1 })
  }
}

/** Updates the phone's chat list whenever a message arrives, whichever page is open. */
export function startChatListUpdates(): void {
  // Messages may have been missed while there was no connection, so the list must be requested again.
  chatWebSocketManager.onConnectionChange((isOpen) => isOpen && chatCache.removeLastSyncTime())
  chatWebSocketManager.onMessage(updateChatList)
}
