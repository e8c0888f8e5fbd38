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
 * Changes fields of a chat, such as `pinned`, at the backend and then on the phone. If the backend refuses, shows the
 * reason in a toast.
 */
async function saveChatFields(
  id: string,
  fields: Partial<ChatListItem>,
  saveFieldsAtBackend: () => Promise<ApiResponse>,
  failed: string,
) {
  const isSaved = await sendOrShowError(saveFieldsAtBackend, { failed })
  if (isSaved) chatCache.updateChatItem(id, fields)
  return isSaved
}

/** Pins a chat to the top of the chat list, or unpins it. */
export const pinChat = (id: string, shouldPin: boolean) =>
  saveChatFields(id, { pinned: shouldPin }, () => pinConversation(id, shouldPin), '操作失败')

/** Turns the notifications of a chat off or on. */
export const muteChat = (id: string, shouldMute: boolean) =>
  saveChatFields(id, { isMuted: shouldMute }, () => muteConversation(id, shouldMute), '设置失败')

export const markChatRead = (id: string) =>
  saveChatFields(id, { unreadCount: 0 }, () => markConversationRead(id), '操作失败')

/**
 * Returns options for a dialog of `useAskUser`. When the user confirms, the chat is deleted at the backend and then on
 * the phone.
 */
export function getDeleteDialogOptions(chatId: string) {
  async function deleteChat() {
    const reply = await deleteConversation(chatId)
    if (hasSucceeded(reply)) removeChatFromPhone(chatId)
    return reply
  }
  return { theme: 'error' as const, failed: '删除失败', onConfirm: deleteChat }
}
