import { computed, ref, shallowRef } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { requireData } from '../../composables/latest-loader'
import type { MessageRecord } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent, mergeMessages, toChatMessage, type ChatMessage } from '../../services/chat-message'
import type { ApiResponse, PageQuery, PageResult } from '../../services/reply'

export type RequestPage = (conversationId: string, page: PageQuery) => Promise<ApiResponse<PageResult<MessageRecord>>>

const PAGE_SIZE = 20
/**
 * Maximum number of pages that are loaded to close the gap between the cached messages and the newest ones. If more are
 * missing, the older messages are hidden until the user scrolls up.
 */
const MAX_MISSED_PAGES = 5
/** Page size for reading the cache. It is larger than the cache of a chat, so that one page contains all messages. */
const MAX_CACHED_MESSAGES = 1000

/** Returns the Vue key of a message. It stays the same when the backend gives the message another id. */
export const getMessageKey = ({ key, id }: ChatMessage): string => key ?? id

/**
 * Creates the list of messages for the open chat. It begins with the cached messages and loads the others from the
 * backend. There is never a gap between two messages of the list.
 */
export function createChatHistory(
  chatId: string,
  requestPage: RequestPage,
  isAnswerBeingWritten: (message: ChatMessage) => boolean,
) {
  const messages = shallowRef<ChatMessage[]>(
    chatWebSocketManager.getChatMessagesPage(chatId, 1, MAX_CACHED_MESSAGES).reverse(),
  )
  const hasMore = ref(true)
  const loadingMore = ref(false)
  /** Message of the last error for the user, or "". */
  const errorMessage = ref('')
  /** Whether the messages of the chat are known, from the cache or from the backend. */
  const isKnown = ref(messages.value.length > 0)

  const addMessages = (newMessages: ChatMessage[]) => void (messages.value = mergeMessages(messages.value, newMessages))
  function filterMessages(shouldKeep: (message: ChatMessage) => boolean): void {
    const remaining = messages.value.filter(shouldKeep)
    if (remaining.length < messages.value.length) messages.value = remaining
  }

  /**
   * Whether the backend has stored a message. It has not stored unsent messages and the parts of interrupted answers.
   */
  const isStoredAtBackend = ({ serverId, status }: ChatMessage) => !!serverId && status === 'sent'
  const getNewestStoredMessageTime = () => messages.value.findLast(isStoredAtBackend)?.timestamp ?? 0
  /** Null if no new messages are missing in the list. Otherwise the time up to which none is missing. */
  const completeUpTo = ref<number | null>(getNewestStoredMessageTime())
  let latestRequest = 0

  async function loadMessagePage(pageNo: number): Promise<{ pageMessages: ChatMessage[]; isLastPage: boolean }> {
    const { list = [] } = requireData(await requestPage(chatId, { pageNo, pageSize: PAGE_SIZE }))
    // The user has cleared the chat up to this message, so older ones stay hidden.
    const lastClearedId = chatCache.getLastClearedMessageId(chatId)
    const clearedIndex = lastClearedId ? list.findIndex(({ id }) => String(id) === lastClearedId) : -1
    const visibleRecords = clearedIndex < 0 ? list : list.slice(0, clearedIndex)
    const pageMessages = visibleRecords.map((record) => toChatMessage(record, chatId))
    return { pageMessages, isLastPage: clearedIndex >= 0 || list.length < PAGE_SIZE }
  }

  /**
   * Loads pages of messages, newest first, until they reach `knownTime`. If that takes too many pages, stops and
   * returns `isGapClosed: false`.
   */
  async function loadMessagesSince(knownTime: number) {
    const newMessages: ChatMessage[] = []
    for (let pageNo = 1; pageNo <= MAX_MISSED_PAGES; pageNo++) {
      const { pageMessages, isLastPage } = await loadMessagePage(pageNo)
      newMessages.push(...pageMessages)
      // If no messages are known, the newest page is enough.
      if (!knownTime || isLastPage || pageMessages.some(({ timestamp }) => timestamp <= knownTime))
        return { newMessages, isLastPage, isGapClosed: true }
    }
    return { newMessages, isLastPage: false, isGapClosed: false }
  }

  /** Notes that messages may be missing, because the connection was interrupted. `loadMissedMessages` adds them. */
  function markHistoryIncomplete(): void {
    latestRequest++
    completeUpTo.value ??= getNewestStoredMessageTime()
  }

  /**
   * Loads the messages that have arrived while the app was not connected. Resolves to false after an error, or if a
   * newer call has replaced this one.
   */
  async function loadMissedMessages(): Promise<boolean> {
    markHistoryIncomplete()
    const thisRequest = latestRequest
    const connection = chatWebSocketManager.getConnectionId()
    try {
      const { newMessages, isLastPage, isGapClosed } = await loadMessagesSince(completeUpTo.value!)
      if (thisRequest !== latestRequest) return false
      const oldestTime = newMessages.at(-1)?.timestamp ?? 0
      if (!isGapClosed) filterMessages((message) => isUnsent(message) || message.timestamp >= oldestTime)
      if (isLastPage) hasMore.value = false
      else if (!isGapClosed) hasMore.value = true
      addMessages(newMessages)
    } catch (error) {
      if (thisRequest === latestRequest) errorMessage.value = getErrorOrOfflineMessage(error, '消息没有加载成功')
      return false
    }
    // Remove the beginning of interrupted answers. The loaded messages contain the complete answers.
    filterMessages((message) => message.isMine || !!message.serverId || isAnswerBeingWritten(message))
    completeUpTo.value = null
    isKnown.value = true
    errorMessage.value = ''
    const confirmedMessages = messages.value.filter((message) => isUnsent(message) || message.serverId)
    chatWebSocketManager.saveHistory(chatId, confirmedMessages, connection)
    return true
  }

  /**
   * Loads older messages. If a page contains only known ones, also loads the next page. That happens because each new
   * message moves the others towards later pages.
   */
  async function loadMore(): Promise<void> {
    if (loadingMore.value || !hasMore.value || !isKnown.value) return
    loadingMore.value = true
    try {
      if (completeUpTo.value !== null && !(await loadMissedMessages())) return
      const knownIds = new Set(messages.value.map(({ id }) => id))
      let pageNo = Math.floor(messages.value.filter(isStoredAtBackend).length / PAGE_SIZE)
      let hasFoundOlder = false
      while (hasMore.value && !hasFoundOlder) {
        const { pageMessages, isLastPage } = await loadMessagePage(++pageNo)
        hasFoundOlder = pageMessages.some(({ id }) => !knownIds.has(id))
        if (isLastPage) hasMore.value = false
        addMessages(pageMessages)
      }
      errorMessage.value = ''
    } catch (error) {
      errorMessage.value = getErrorOrOfflineMessage(error, '更早的消息没有加载成功')
    } finally {
      loadingMore.value = false
    }
  }

  const isComplete = computed(() => completeUpTo.value === null)
  return {
    messages,
    hasMore,
    loadingMore,
    errorMessage,
    isKnown,
    isComplete,
    addMessages,
    filterMessages,
    markHistoryIncomplete,
    loadMissedMessages,
    loadMore,
  }
}

export type ChatHistory = ReturnType<typeof createChatHistory>
