import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { markConversationRead } from '../../data/chat/conversation'
import { getMessagePage } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent } from '../../services/chat-message'
import { usePage } from '../../shell/page'
import { createAnswerDisplay, createTypewriterMessages } from './answers'
import { createChatHistory, getMessageKey } from './history'
import { releaseSentFiles, sendUnsentMedia } from './media-outbox'
import { createMessageSender } from './sending'

/** ms after which nobody expects an answer any more. */
const ANSWER_TIMEOUT = 180_000

/** The conversation on the open chat page, kept up to date as long as that page is there. */
export function useConversation(chatId: string, myUserId: string, isGroupChat: Ref<boolean>) {
  const page = usePage()
  const typewriterMessages = createTypewriterMessages()
  const history = createChatHistory(chatId, getMessagePage, (message) => typewriterMessages.has(getMessageKey(message)))
  const answerDisplay = createAnswerDisplay(chatId, history, typewriterMessages)
  const messageSender = createMessageSender(chatId, myUserId, history)

  const now = ref(Date.now())
  useIntervalWhileShown(1000, () => (now.value = Date.now()))

  /** The newest text of a single chat, as long as nobody has answered it. */
  const unansweredMessage = computed(() => {
    if (isGroupChat.value || typewriterMessages.size) return null
    const lastSentMessage = history.messages.value.findLast((message) => !isUnsent(message))
    return lastSentMessage?.isMine && lastSentMessage.messageType === 'TEXT' ? lastSentMessage : null
  })
  const waitingReplyMessage = computed(() => {
    if (!unansweredMessage.value) return null
    if (now.value - messageSender.getLastActivityTime(unansweredMessage.value) < ANSWER_TIMEOUT) return 'typing'
    // The answer may have come while the app was closed.
    return history.isComplete.value ? 'timeout' : null
  })

  function markChatRead() {
    const hasUnread = chatCache.getCachedChatList()?.some((row) => row.id === chatId && row.unreadCount)
    if (hasUnread) chatCache.updateChatItem(chatId, { unreadCount: 0 })
    markConversationRead(chatId).catch(() => {})
  }

  const isPageShown = () => page?.isShown ?? true
  function setPageShown(isShown: boolean) {
    if (!isShown) {
      // The next one may be in view already.
      if (chatWebSocketManager.getCurrentChat() === chatId) chatWebSocketManager.setCurrentChat(null)
      return answerDisplay.finishTypewriters()
    }
    chatWebSocketManager.setCurrentChat(chatId)
    void history.loadMissedMessages()
    markChatRead()
  }
  watch(isPageShown, setPageShown, { immediate: true, flush: 'sync' })
  const removeListeners = [
    chatWebSocketManager.onMessage((frame) => {
      if (!frame.type) return
      answerDisplay.processFrame(frame, isPageShown())
      if (frame.type !== 'chat_message' || frame.data.chatId !== chatId) return
      if (frame.data.isMine) messageSender.recordArrival(String(frame.data.clientMessageId))
      else if (isPageShown()) markChatRead()
    }),
    chatWebSocketManager.onConnectionChange((isOpen) => {
      history.markAsIncomplete()
      if (isOpen) void history.loadMissedMessages()
      else answerDisplay.finishAllAnswers()
    }),
    chatCache.onMessage(({ action, chatId: clearedChatId }) => {
      if (action === 'messagesClear' && clearedChatId === chatId) history.filterMessages(() => false)
    }),
  ]
  onScopeDispose(() => {
    for (const removeListener of removeListeners) removeListener()
    releaseSentFiles()
  })
  void sendUnsentMedia()

  return { ...history, ...messageSender, typewriterMessages, unansweredMessage, waitingReplyMessage, now }
}

export type Conversation = ReturnType<typeof useConversation>
