import { ref, watch } from 'vue'
import { chatCache } from '../../services/chat-cache'
import { buildDraftKey } from '../../services/session'
import { storage } from '../../shell/storage'

/** Returns the text that the user is writing in a chat. It is stored on the phone until it is sent. */
export function useMessageDraft(chatId: string) {
  const storageKey = buildDraftKey(`chat_${chatId}`)
  const inputText = ref(storage.get<string>(storageKey) ?? '')

  function saveDraft(text: string, previousText: string) {
    if (text.trim()) storage.trySet(storageKey, text)
    else storage.remove(storageKey)
    // The chat list marks chats that have a draft.
    if (!text.trim() !== !previousText.trim()) chatCache.updateChatItem(chatId, { isDraft: !!text.trim() })
  }
  watch(inputText, saveDraft)
  return inputText
}
