import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { markConversationRead } from '../../data/chat/conversation'
import { getMessagePage } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent } from '../../services/chat-message'
import { usePage } from '../../shell/page'
import { createAnswers, createTypewriter } from './answers'
import { createHistory, keyOf } from './history'
import { releaseSentFiles, sendLeftFiles } from './media-outbox'
import { createSending } from './sending'

/** ms after which nobody expects an answer any more. */
const WAIT_FOR_ANSWER = 180_000

/** The conversation on the open chat page, kept up to date as long as that page is there. */
export function useConversation(chatId: string, myUserId: string, isGroupChat: Ref<boolean>) {
  const page = usePage()
  const typewriterMessages = createTypewriter()
  const history = createHistory(chatId, getMessagePage, (one) => typewriterMessages.has(keyOf(one)))
  const answers = createAnswers(chatId, history, typewriterMessages)
  const sending = createSending(chatId, myUserId, history)

  const now = ref(Date.now())
  useIntervalWhileShown(1000, () => (now.value = Date.now()))

  /** The newest text of a single chat, as long as nobody has answered it. */
  const unanswered = computed(() => {
    if (isGroupChat.value || typewriterMessages.size) return null
    const last = history.messages.value.findLast((one) => !isUnsent(one))
    return last?.isMine && last.messageType === 'TEXT' ? last : null
  })
  const waitingReplyMessage = computed(() => {
    if (!unanswered.value) return null
    if (now.value - sending.lastTry(unanswered.value) < WAIT_FOR_ANSWER) return 'typing'
    // The answer may have come while the app was closed.
    return history.isComplete.value ? 'timeout' : null
  })

  function markRead() {
    const hasUnread = chatCache.getCachedChatList()?.some((row) => row.id === chatId && row.unreadCount)
    if (hasUnread) chatCache.updateChatItem(chatId, { unreadCount: 0 })
    markConversationRead(chatId).catch(() => {})
  }

  const isShown = () => page?.isShown ?? true
  function setShown(isNow: boolean) {
    if (!isNow) {
      // The next one may be in view already.
      if (chatWebSocketManager.getCurrentChat() === chatId) chatWebSocketManager.setCurrentChat(null)
      return answers.finishReveals()
    }
    chatWebSocketManager.setCurrentChat(chatId)
    void history.catchUp()
    markRead()
  }
  watch(isShown, setShown, { immediate: true, flush: 'sync' })
  const stops = [
    chatWebSocketManager.onMessage((event) => {
      if (!event.type) return
      answers.hear(event, isShown())
      if (event.type !== 'chat_message' || event.data.chatId !== chatId) return
      if (event.data.isMine) sending.noteArrival(String(event.data.clientMessageId))
      else if (isShown()) markRead()
    }),
    chatWebSocketManager.onConnectionChange((isOpen) => {
      history.lostTouch()
      if (isOpen) void history.catchUp()
      else answers.finishAll()
    }),
    chatCache.onMessage(({ action, chatId: cleared }) => {
      if (action === 'messagesClear' && cleared === chatId) history.filter(() => false)
    }),
  ]
  onScopeDispose(() => {
    for (const stop of stops) stop()
    releaseSentFiles()
  })
  void sendLeftFiles()

  return { ...history, ...sending, typewriterMessages, unanswered, waitingReplyMessage, now }
}

export type Conversation = ReturnType<typeof useConversation>
