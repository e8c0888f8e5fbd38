import { sendOrShowError } from '../../composables/send-or-show-error'
import { removeChatFromPhone } from '../../data/chat/chat-list'
import {
  deleteConversation,
  markConversationRead,
  muteConversation,
  pinConversation,
} from '../../data/chat/conversation'
import { chatCache, type ChatListItem } from '../../services/chat-cache'
import { hasSucceeded, type ApiResponse } from '../../services/reply'

/**
 * What the user decides about a whole chat. The phone follows once the backend has agreed; if not, the user reads why.
 */
async function changeChat(
  id: string,
  fields: Partial<ChatListItem>,
  sendRequest: () => Promise<ApiResponse>,
  failed: string,
) {
  const isSaved = await sendOrShowError(sendRequest, { failed })
  if (isSaved) chatCache.updateChatItem(id, fields)
  return isSaved
}

export const pinChat = (id: string, pinned: boolean) =>
  changeChat(id, { pinned }, () => pinConversation(id, pinned), '操作失败')

export const muteChat = (id: string, isMuted: boolean) =>
  changeChat(id, { isMuted }, () => muteConversation(id, isMuted), '设置失败')

export const markChatRead = (id: string) =>
  changeChat(id, { unreadCount: 0 }, () => markConversationRead(id), '操作失败')

/** For `ask`: the chat goes here, too, once the backend has let it go. */
export const getDeleteOptions = (id: string) => ({
  theme: 'error' as const,
  failed: '删除失败',
  async operation() {
    const reply = await deleteConversation(id)
    if (hasSucceeded(reply)) removeChatFromPhone(id)
    return reply
  },
})
