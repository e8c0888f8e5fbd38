import { computed } from 'vue'
import { useChat } from '../../composables/useChat'
import type { ChatMember } from '../../services/chat-cache'
import { getUserInfo } from '../../services/session'
import { storage } from '../../shell/storage'

const EMPTY_MEMBER: ChatMember = { id: '', username: '', avatar: '' }

/** Returns the name, the picture and the members of a chat: first from the cache, then from the backend. */
export function useChatInfo(chatId: string, chatType?: string) {
  const { chat } = useChat(chatId, chatType)

  const user = getUserInfo<{ id?: string | number; avatar?: string }>()
  const isGroupChat = computed(() => chat.value.chatType === 'group')
  const groupMembers = computed(() => chat.value.groupMembers ?? [])
  const chatUser = computed(() => ({
    id: String(chat.value.userId ?? chatId),
    username: chat.value.name ?? '',
    avatar: chat.value.avatar ?? '',
  }))

  return {
    isGroupChat,
    groupMembers,
    chatUser,
    isMuted: computed(() => !!chat.value.isMuted),
    myUserId: String(user?.id ?? storage.get('user_id') ?? ''),
    myAvatar: user?.avatar || '/static/cat/2.png',

    /** Returns the member who wrote a message. In a chat with one companion, it is always that companion. */
    getMember(senderId: string | undefined): ChatMember {
      const member = groupMembers.value.find(({ id }) => id === senderId)
      if (isGroupChat.value) return member ?? { ...EMPTY_MEMBER, username: senderId ? '未知用户' : '' }
      return { ...(member ?? groupMembers.value[0]), ...chatUser.value }
    },
  }
}

export type ChatInfo = ReturnType<typeof useChatInfo>
