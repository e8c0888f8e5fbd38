import { onScopeDispose, readonly, ref, shallowRef, watch } from 'vue'
import { removeChatFromPhone } from '../data/chat/chat-list'
import { getConversation } from '../data/chat/conversation'
import { chatCache, toChatMember, type ChatListItem } from '../services/chat-cache'
import { chatWebSocketManager, type ChatSocketFrame, type OutgoingMessage } from '../services/chat-connection'
import { showToast } from '../shell/overlays'
import { usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'
import { useRecord } from './useRecord'
import { useAutoRefresh } from './useAutoRefresh'

/**
 * Returns the name, members and settings of a chat, but not its messages: first from the cache, then from the backend.
 */
export function useChat(chatId: string, chatType?: string) {
  const chat = shallowRef<Partial<ChatListItem>>({ chatType: chatType === 'group' ? 'group' : 'single' })
  const updateChat = (fields: Partial<ChatListItem>) => void (chat.value = { ...chat.value, ...fields })

  const page = usePage()

  const showCachedChat = () => updateChat(chatCache.getCachedChatList()?.find(({ id }) => id === chatId) ?? {})

  /** Closes the page of a deleted chat. The chat was deleted on another phone, or because its pet was deleted. */
  function leaveDeletedChat() {
    removeChatFromPhone(chatId)
    showToast({ title: '这个聊天或它的宠物已删除' })
    if (page) void closePage(page)
  }

  const conversation = useRecord(() => getConversation(chatId))
  watch(conversation.isGone, (isGone) => isGone && leaveDeletedChat())
  function showAndCacheConversation(record: typeof conversation.data.value) {
    if (!record) return
    const { name, avatar, mute, pinned, conversationType, participants } = record
    const fields: Partial<ChatListItem> = {
      ...(name && { name }),
      ...(avatar && { avatar }),
      ...(mute !== undefined && { isMuted: mute }),
      ...(pinned !== undefined && { pinned }),
      ...(conversationType && { chatType: conversationType === 'GROUP' ? 'group' : 'single' }),
      ...(participants && { groupMembers: participants.map(toChatMember) }),
    }
    updateChat(fields)
    chatCache.updateChatItem(chatId, fields)
  }
  watch(conversation.data, showAndCacheConversation)

  watch(
    () => page?.isShown ?? true,
    (isShown) => isShown && showCachedChat(),
    { immediate: true, flush: 'sync' },
  )
  useAutoRefresh(() => conversation)
  onScopeDispose(chatWebSocketManager.onChatInfoUpdate((update) => update.chatId === chatId && showCachedChat()))
  /** Loads the chat again if the backend has refused a message, because the reason may be that the chat was deleted. */
  function refreshAfterRefusedMessage(message: ChatSocketFrame | OutgoingMessage) {
    if (message.type !== 'chat_message' || message.data.chatId !== chatId) return
    if (message.data.status === 'FAILED') void conversation.refresh()
  }
  onScopeDispose(chatWebSocketManager.onMessage(refreshAfterRefusedMessage))

  return { chat, change: updateChat }
}

/** Returns how many points the user has. Each text message that a companion answers costs one point. */
export function useRemainingPoints() {
  const currentPoints = ref(chatWebSocketManager.getCurrentPoints())
  onScopeDispose(chatWebSocketManager.onPointsUpdate(({ points }) => (currentPoints.value = Number(points) || 0)))
  return readonly(currentPoints)
}
