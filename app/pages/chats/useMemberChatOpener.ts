import { getDataOrShowError, sendOrShowError } from '../../composables/send-or-show-error'
import { findConversationWithPet, startConversation } from '../../data/chat/conversation'
import { chatCache, type ChatMember } from '../../services/chat-cache'
import { fillPath } from '../../services/fill-path'
import { oneAtATime } from '../../services/one-at-a-time'
import { usePage } from '../../shell/page'
import { navigateTo } from '../../shell/page-stack'

/** Returns a function that opens the chat with a single member of a group. Creates the chat if there is none. */
export function useMemberChatOpener() {
  const page = usePage()

  async function findOrStartChat({ id }: ChatMember): Promise<string | number | undefined> {
    const isChatWithMember = ({ chatType, singlePetId }: { chatType: string; singlePetId?: string | number | null }) =>
      chatType !== 'group' && String(singlePetId) === id
    const cachedChat = chatCache.getCachedChatList()?.find(isChatWithMember)
    if (cachedChat) return cachedChat.id

    let foundChatId: string | number | undefined
    const errorTexts = { failed: '操作失败', refused: '无法创建会话' }
    const isSuccessful = await sendOrShowError(
      async () => {
        const reply = await findConversationWithPet(id)
        foundChatId = reply.data?.id ?? reply.data?.conversationId
        return reply
      },
      { ...errorTexts, loading: '加载中...' },
    )
    if (foundChatId || !isSuccessful) return foundChatId
    const newChatId = await getDataOrShowError(() => startConversation(id), { ...errorTexts, loading: '创建中...' })
    chatCache.removeLastSyncTime()
    return newChatId
  }

  const { run: findOrStartChatOnce } = oneAtATime(findOrStartChat)

  return async function openMemberChat(member: ChatMember): Promise<void> {
    const chatId = await findOrStartChatOnce(member)
    if (chatId && page?.isShown) await navigateTo(fillPath('/pagesF/message/chat', { chatId, chatType: 'single' }))
  }
}
