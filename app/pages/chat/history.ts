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
/** So many pages may lie between what the phone has and what is new; beyond that it begins anew. */
const MAX_MISSED_PAGES = 5
/** More than the phone keeps of a chat. */
const MAX_CACHED_MESSAGES = 1000

/** By what a message is drawn, also once the backend has given it another id. */
export const getMessageKey = ({ key, id }: ChatMessage): string => key ?? id

/**
 * The messages of the open chat: those on the phone at once, then what the backend has besides. There are never gaps
 * between them. `isGrowing` tells an answer that is still being written.
 */
export function createChatHistory(
  chatId: string,
  requestPage: RequestPage,
  isBeingTyped: (message: ChatMessage) => boolean,
) {
  const messages = shallowRef<ChatMessage[]>(
    chatWebSocketManager.getChatMessagesPage(chatId, 1, MAX_CACHED_MESSAGES).reverse(),
  )
  const hasMore = ref(true)
  const loadingMore = ref(false)
  /** Why something that was asked for has not come. */
  const errorMessage = ref('')
  /** The backend has told what there is, or the phone knew. */
  const isKnown = ref(messages.value.length > 0)

  const addMessages = (newMessages: ChatMessage[]) => void (messages.value = mergeMessages(messages.value, newMessages))
  function filterMessages(shouldKeep: (message: ChatMessage) => boolean): void {
    const remaining = messages.value.filter(shouldKeep)
    if (remaining.length < messages.value.length) messages.value = remaining
  }

  const isInCompletePart = ({ serverId, status }: ChatMessage) => !!serverId && status === 'sent'
  const getEndOfCompletePart = () => messages.value.findLast(isInCompletePart)?.timestamp ?? 0
  /** Up to this time no message is missing; null when none is missing at all. */
  const completeUpTo = ref<number | null>(getEndOfCompletePart())
  let latestRequest = 0

  async function loadPage(pageNo: number): Promise<{ pageMessages: ChatMessage[]; isLastPage: boolean }> {
    const { list = [] } = requireData(await requestPage(chatId, { pageNo, pageSize: PAGE_SIZE }))
    // What the user has cleared away ends the history.
    const lastClearedId = chatCache.getLastClearedId(chatId)
    const clearedIndex = lastClearedId ? list.findIndex(({ id }) => String(id) === lastClearedId) : -1
    const pageMessages = (clearedIndex < 0 ? list : list.slice(0, clearedIndex)).map((record) =>
      toChatMessage(record, chatId),
    )
    return { pageMessages, isLastPage: clearedIndex >= 0 || list.length < PAGE_SIZE }
  }

  /** Pages from the newest on, until they meet what is there; null when they do not. */
  async function loadPagesBackTo(knownTime: number) {
    const newMessages: ChatMessage[] = []
    for (let pageNo = 1; pageNo <= MAX_MISSED_PAGES; pageNo++) {
      const { pageMessages, isLastPage } = await loadPage(pageNo)
      newMessages.push(...pageMessages)
      // A phone that has nothing begins with one page.
      if (!knownTime || isLastPage || pageMessages.some(({ timestamp }) => timestamp <= knownTime))
        return { newMessages, isLastPage, isGapClosed: true }
    }
    return { newMessages, isLastPage: false, isGapClosed: false }
  }

  /** Notes that from now on something may be missing, until `catchUp` has found it. */
  function markAsIncomplete(): void {
    latestRequest++
    completeUpTo.value ??= getEndOfCompletePart()
  }

  /** Asks for what came while nobody listened. False when there was no answer that still counts. */
  async function loadMissedMessages(): Promise<boolean> {
    markAsIncomplete()
    const thisRequest = latestRequest
    const connection = chatWebSocketManager.getConnectionNumber()
    try {
      const { newMessages, isLastPage, isGapClosed } = await loadPagesBackTo(completeUpTo.value!)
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
    // The rest of an answer that broke off; the backend has told the whole of it.
    filterMessages((message) => message.isMine || !!message.serverId || isBeingTyped(message))
    completeUpTo.value = null
    isKnown.value = true
    errorMessage.value = ''
    const confirmedMessages = messages.value.filter((message) => isUnsent(message) || message.serverId)
    chatWebSocketManager.saveHistory(chatId, confirmedMessages, connection)
    return true
  }

  /** Asks on, page by page, until something older comes. */
  async function loadMore(): Promise<void> {
    if (loadingMore.value || !hasMore.value || !isKnown.value) return
    loadingMore.value = true
    try {
      if (completeUpTo.value !== null && !(await loadMissedMessages())) return
      const knownIds = new Set(messages.value.map(({ id }) => id))
      let pageNo = Math.floor(messages.value.filter(isInCompletePart).length / PAGE_SIZE)
      let hasFoundOlder = false
      while (hasMore.value && !hasFoundOlder) {
        const { pageMessages, isLastPage } = await loadPage(++pageNo)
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
    markAsIncomplete,
    loadMissedMessages,
    loadMore,
  }
}

export type ChatHistory = ReturnType<typeof createChatHistory>
