import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { getConversation } from '../../data/chat/conversation'
import { chatCache, readMember, type ChatListItem, type ChatMember } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { succeeded } from '../../services/reply'
import { getUserInfo } from '../../services/session'
import { storage } from '../../shell/storage'
import { usePage } from '../../shell/page'

const NOBODY: ChatMember = { id: '', username: '', avatar: '/static/cat/1.png' }

/** Who talks here: at once as the phone knows it, then as the backend says. */
export function useChatInfo(chatId: string, chatType?: string) {
  const chat = shallowRef<Partial<ChatListItem>>({ chatType: chatType === 'group' ? 'group' : 'single' })
  const change = (fields: Partial<ChatListItem>) => void (chat.value = { ...chat.value, ...fields })

  const readCache = () => change(chatCache.getCachedChatList()?.find(({ id }) => id === chatId) ?? {})

  async function askBackend() {
    const reply = await getConversation(chatId).catch(() => null)
    if (!succeeded(reply) || !reply.data) return
    const { name, avatar, mute, pinned, conversationType, participants } = reply.data
    const told: Partial<ChatListItem> = {
      ...(name && { name }),
      ...(avatar && { avatar }),
      ...(mute !== undefined && { isMuted: mute }),
      ...(pinned !== undefined && { pinned }),
      ...(conversationType && { chatType: conversationType === 'GROUP' ? 'group' : 'single' }),
      ...(participants && { groupMembers: participants.map(readMember) }),
    }
    change(told)
    chatCache.updateChatItem(chatId, told)
  }

  const page = usePage()
  function update() {
    readCache()
    void askBackend()
  }
  watch(
    () => page?.shown ?? true,
    (isShown) => isShown && update(),
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(chatWebSocketManager.onChatInfoUpdate((update) => update.chatId === chatId && readCache()))

  const user = getUserInfo<{ id?: string | number; avatar?: string }>()
  const isGroupChat = computed(() => chat.value.chatType === 'group')
  const groupMembers = computed(() => chat.value.groupMembers ?? [])
  const chatUser = computed(() => ({
    id: String(chat.value.userId ?? chatId),
    username: chat.value.name ?? '',
    avatar: chat.value.avatar || NOBODY.avatar,
  }))

  return {
    isGroupChat,
    groupMembers,
    chatUser,
    isMuted: computed(() => !!chat.value.isMuted),
    myUserId: String(user?.id ?? storage.get('user_id') ?? ''),
    myAvatar: ref(user?.avatar || '/static/cat/2.png'),

    /** Who has written a message; in a single chat that is always the same one. */
    memberOf(senderId: string | undefined): ChatMember {
      const known = groupMembers.value.find(({ id }) => id === senderId)
      if (isGroupChat.value) return known ?? { ...NOBODY, username: senderId ? '未知用户' : '' }
      return { ...(known ?? groupMembers.value[0]), ...chatUser.value }
    },
  }
}

export type ChatInfo = ReturnType<typeof useChatInfo>
