import { chatCache, toChatMember, type ChatListItem } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { toChatMessage } from '../../services/chat-message'
import { buildDraftKey } from '../../services/session'
import { storage } from '../../shell/storage'
import { formatChatListTime, parseTime } from '../general/time-labels'
import type { ConversationRecord } from './conversation'
import { previewOf } from './message'

/** A conversation as a row of the chat list. */
export function rowOf(record: ConversationRecord): ChatListItem {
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

/** A chat that has just been begun stands first. One that was there keeps what is known of it. */
export function putChatFirst(row: ChatListItem): void {
  const rows = chatCache.getCachedChatList() ?? []
  const known = rows.find(({ id }) => id === row.id)
  chatCache.saveChatListToCache([{ ...row, ...known }, ...rows.filter((one) => one !== known)])
}

/** The backend no longer has it. False when this phone did not know it either. */
export function forgetChat(chatId: string): boolean {
  chatCache.clearMessages(chatId)
  storage.remove(buildDraftKey(`chat_${chatId}`))
  return chatCache.deleteChatItem(chatId)
}

/**
 * The list as the backend tells it, joined with the phone's. What has happened here since it was asked, it may not know:
 * a chat that was read or deleted, another that was begun, a message that has come.
 */
export function joinChats(told: ChatListItem[], before: ChatListItem[] | null): ChatListItem[] {
  const now = chatCache.getCachedChatList() ?? []
  const find = (rows: ChatListItem[] | null, id: string) => rows?.find((row) => row.id === id)
  const rows = chatCache.mergeChatLists(now, told).flatMap((row) => {
    const [then, held] = [find(before, row.id), find(now, row.id)]
    if (then && !held) return []
    if (!then || !held || (then.unreadCount === held.unreadCount && then.timestamp === held.timestamp)) return row
    const { unreadCount, timestamp, lastMessage, lastTime } = held
    return { ...row, unreadCount, timestamp, lastMessage, lastTime }
  })
  const begun = now.filter(({ id }) => !find(before, id) && !find(rows, id))
  return [...begun, ...rows].sort((one, other) => other.timestamp - one.timestamp)
}

/** When the last message of a chat was written that has been counted. */
const heard = new Map<string, number>()

/** Keeps the phone's chat list true to what is said, whichever page is open. */
export function followChats(): void {
  // Before a connection stood, nobody told what was said.
  chatWebSocketManager.onConnectionChange((isOpen) => isOpen && chatCache.removeSyncTime())

  chatWebSocketManager.onMessage((told) => {
    if (told.type !== 'chat_message') return
    const { chatId } = told.data
    const message = toChatMessage(told.data, chatId)
    if (message.status === 'failed' || message.timestamp <= (heard.get(chatId) ?? 0)) return
    heard.set(chatId, message.timestamp)
    if (!chatCache.updateChatListLastMessage(chatId, { ...message, content: previewOf(message) })) {
      chatCache.removeSyncTime()
    } else if (!message.isMine && chatWebSocketManager.getCurrentChat() !== chatId) {
      const row = chatCache.getCachedChatList()?.find(({ id }) => id === chatId)
      chatCache.updateChatItem(chatId, { unreadCount: (row?.unreadCount ?? 0) + 1 })
    }
  })
}
