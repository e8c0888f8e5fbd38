import { computed, onScopeDispose, reactive, ref, watch, type Ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { markConversationRead } from '../../data/chat/conversation'
import { getMessagePage } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager, type ChatSocketFrame, type OutgoingMessage } from '../../services/chat-connection'
import { isUnsent } from '../../services/chat-message'
import { usePage } from '../../shell/page'
import { createAnswerDisplay, type TypewriterMessages } from './answer-display'
import { createChatHistory, getMessageKey } from './history'
import { removeLocalFilesOfSentMedia, sendUnsentMedia } from './media-outbox'
import { createMessageSender } from './message-sender'

/** Milliseconds after which the chat shows that a companion has not answered. */
const ANSWER_TIMEOUT = 180_000

/**
 * Returns the messages of the open chat and functions to send new ones. Keeps the messages up to date until the page is
 * closed.
 */
export function useConversation(chatId: string, myUserId: string, isGroupChat: Ref<boolean>) {
  const page = usePage()
  const typewriterMessages: TypewriterMessages = reactive(new Map<string, string>())
  const history = createChatHistory(chatId, getMessagePage, (message) => typewriterMessages.has(getMessageKey(message)))
  const answerDisplay = createAnswerDisplay(chatId, history, typewriterMessages)
  const messageSender = createMessageSender(chatId, myUserId, history)

  const now = ref(Date.now())
  useIntervalWhileShown(1000, () => (now.value = Date.now()))

  /** The user's last text in a chat with a single companion, or null if the companion has answered. */
  const unansweredMessage = computed(() => {
    if (isGroupChat.value || typewriterMessages.size) return null
    const lastSentMessage = history.messages.value.findLast((message) => !isUnsent(message))
    return lastSentMessage?.isMine && lastSentMessage.messageType === 'TEXT' ? lastSentMessage : null
  })
  const waitingReplyMessage = computed(() => {
    if (!unansweredMessage.value) return null
    if (now.value - messageSender.getWaitStartTime(unansweredMessage.value) < ANSWER_TIMEOUT) return 'typing'
    // While messages may be missing, the answer could be one of them, so don't report a timeout yet.
    return history.isComplete.value ? 'timeout' : null
  })

  function markChatRead() {
    const hasUnread = chatCache.getCachedChatList()?.some((row) => row.id === chatId && row.unreadCount)
    if (hasUnread) chatCache.updateChatItem(chatId, { unreadCount: 0 })
    markConversationRead(chatId).catch(() => {})
  }

  const isPageShown = () => page?.isShown ?? true
  function handlePageVisibilityChange(isShown: boolean) {
    if (!isShown) {
      // If the page of another chat is already open, that chat stays the current one.
      if (chatWebSocketManager.getCurrentChat() === chatId) chatWebSocketManager.setCurrentChat(null)
      return answerDisplay.skipTypingEffect()
    }
    chatWebSocketManager.setCurrentChat(chatId)
    void history.loadMissedMessages()
    markChatRead()
  }
  watch(isPageShown, handlePageVisibilityChange, { immediate: true, flush: 'sync' })

  /** Shows messages and parts of answers that arrive from the backend. */
  function showReceivedMessage(frame: ChatSocketFrame | OutgoingMessage) {
    if (!frame.type) return
    answerDisplay.processChatFrame(frame, isPageShown())
    if (frame.type !== 'chat_message' || frame.data.chatId !== chatId) return
    if (frame.data.isMine) messageSender.startWaitingForAnswer(String(frame.data.clientMessageId))
    else if (isPageShown()) markChatRead()
  }
  function handleConnectionChange(isConnected: boolean) {
    history.markHistoryIncomplete()
    if (isConnected) void history.loadMissedMessages()
    else answerDisplay.endInterruptedAnswers()
  }
  onScopeDispose(chatWebSocketManager.onMessage(showReceivedMessage))
  onScopeDispose(chatWebSocketManager.onConnectionChange(handleConnectionChange))
  onScopeDispose(
    chatCache.onMessage(({ action, chatId: clearedChatId }) => {
      if (action === 'messagesClear' && clearedChatId === chatId) history.filterMessages(() => false)
    }),
  )
  onScopeDispose(removeLocalFilesOfSentMedia)
  void sendUnsentMedia()

  return { ...history, ...messageSender, typewriterMessages, unansweredMessage, waitingReplyMessage, now }
}

export type Conversation = ReturnType<typeof useConversation>
