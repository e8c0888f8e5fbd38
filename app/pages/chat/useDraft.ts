import { ref, watch } from 'vue'
import { chatCache } from '../../services/chat-cache'
import { buildDraftKey } from '../../services/session'
import { storage } from '../../shell/storage'

/** What the user has begun to write in a chat. It stays on the phone until it is sent. */
export function useDraft(chatId: string) {
  const key = buildDraftKey(`chat_${chatId}`)
  const inputText = ref(storage.get<string>(key) ?? '')

  watch(inputText, (text, before) => {
    if (text.trim()) storage.trySet(key, text)
    else storage.remove(key)
    // The chat list marks the chat.
    if (!text.trim() !== !before.trim()) chatCache.updateChatItem(chatId, { isDraft: !!text.trim() })
  })
  return inputText
}
