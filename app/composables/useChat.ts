import { onScopeDispose, readonly, ref, shallowRef, watch } from 'vue'
import { forgetChat } from '../data/chat/chat-list'
import { getConversation } from '../data/chat/conversation'
import { chatCache, toChatMember, type ChatListItem } from '../services/chat-cache'
import { chatWebSocketManager } from '../services/chat-connection'
import { showToast } from '../shell/overlays'
import { usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'
import { useRecord } from './useRecord'
import { useUpkeep } from './useUpkeep'

/** Who talks in a chat, and how the user has set it: at once as the phone knows it, then as the backend says. */
export function useChat(chatId: string, chatType?: string) {
  const chat = shallowRef<Partial<ChatListItem>>({ chatType: chatType === 'group' ? 'group' : 'single' })
  const change = (fields: Partial<ChatListItem>) => void (chat.value = { ...chat.value, ...fields })

  const page = usePage()

  const readCache = () => change(chatCache.getCachedChatList()?.find(({ id }) => id === chatId) ?? {})

  /** It was deleted on another phone, or with its pet. */
  function leave() {
    forgetChat(chatId)
    showToast({ title: '这个聊天或它的宠物已删除' })
    if (page) void closePage(page)
  }

  const record = useRecord(() => getConversation(chatId))
  watch(record.isGone, (isGone) => isGone && leave())
  watch(record.data, (told) => {
    if (!told) return
    const { name, avatar, mute, pinned, conversationType, participants } = told
    const fields: Partial<ChatListItem> = {
      ...(name && { name }),
      ...(avatar && { avatar }),
      ...(mute !== undefined && { isMuted: mute }),
      ...(pinned !== undefined && { pinned }),
      ...(conversationType && { chatType: conversationType === 'GROUP' ? 'group' : 'single' }),
      ...(participants && { groupMembers: participants.map(toChatMember) }),
    }
    change(fields)
    chatCache.updateChatItem(chatId, fields)
  })

  watch(
    () => page?.shown ?? true,
    (isShown) => isShown && readCache(),
    { immediate: true, flush: 'sync' },
  )
  useUpkeep(() => record)
  onScopeDispose(chatWebSocketManager.onChatInfoUpdate((update) => update.chatId === chatId && readCache()))
  // What is refused may be meant for a chat that is no longer there.
  onScopeDispose(
    chatWebSocketManager.onMessage((told) => {
      if (told.type !== 'chat_message' || told.data.chatId !== chatId) return
      if (told.data.status === 'FAILED') void record.refresh()
    }),
  )

  return { chat, change }
}

/** How many answers the user can still get. */
export function useChatPoints() {
  const currentPoints = ref(chatWebSocketManager.getCurrentPoints())
  onScopeDispose(chatWebSocketManager.onPointsUpdate(({ points }) => (currentPoints.value = Number(points) || 0)))
  return readonly(currentPoints)
}
