import { getDataOrShowError, sendOrShowError } from '../../composables/send-or-show-error'
import { findConversationWithPet, startConversation } from '../../data/chat/conversation'
import { chatCache, type ChatMember } from '../../services/chat-cache'
import { fillPath } from '../../services/fill-path'
import { oneAtATime } from '../../services/one-at-a-time'
import { usePage } from '../../shell/page'
import { navigateTo } from '../../shell/page-stack'

/** The chat with one member of a group alone; it is begun where there is none yet. */
export function useMemberChat() {
  const page = usePage()

  async function findChat({ id }: ChatMember): Promise<string | number | undefined> {
    const isTheirs = ({ chatType, singlePetId }: { chatType: string; singlePetId?: string | number | null }) =>
      chatType !== 'group' && String(singlePetId) === id
    const known = chatCache.getCachedChatList()?.find(isTheirs)
    if (known) return known.id

    let found: string | number | undefined
    const texts = { failed: '操作失败', refused: '无法创建会话' }
    const isAnswered = await sendOrShowError(
      async () => {
        const reply = await findConversationWithPet(id)
        found = reply.data?.id ?? reply.data?.conversationId
        return reply
      },
      { ...texts, loading: '加载中...' },
    )
    if (found || !isAnswered) return found
    const begun = await getDataOrShowError(() => startConversation(id), { ...texts, loading: '创建中...' })
    chatCache.removeSyncTime()
    return begun
  }

  const { run: findOnce } = oneAtATime(findChat)

  return async function openMemberChat(member: ChatMember): Promise<void> {
    const chatId = await findOnce(member)
    if (chatId && page?.isShown) await navigateTo(fillPath('/pagesF/message/chat', { chatId, chatType: 'single' }))
  }
}
