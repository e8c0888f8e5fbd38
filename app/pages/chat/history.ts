import { computed, ref, shallowRef } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { requireData } from '../../composables/latest-loader'
import type { MessageRecord } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent, mergeMessages, toChatMessage, type ChatMessage } from '../../services/chat-message'
import type { ApiResponse, PageQuery, PageResult } from '../../services/reply'

export type GetPage = (conversationId: string, page: PageQuery) => Promise<ApiResponse<PageResult<MessageRecord>>>

const PAGE_SIZE = 20
/** So many pages may lie between what the phone has and what is new; beyond that it begins anew. */
const MOST_PAGES = 5
/** More than the phone keeps of a chat. */
const MOST_KEPT = 1000

/** By what a message is drawn, also once the backend has given it another id. */
export const keyOf = ({ key, id }: ChatMessage): string => key ?? id

/**
 * The messages of the open chat: those on the phone at once, then what the backend has besides. There are never gaps
 * between them. `isGrowing` tells an answer that is still being written.
 */
export function createHistory(chatId: string, getPage: GetPage, isGrowing: (message: ChatMessage) => boolean) {
  const messages = shallowRef<ChatMessage[]>(chatWebSocketManager.getChatMessagesPage(chatId, 1, MOST_KEPT).reverse())
  const hasMore = ref(true)
  const loadingMore = ref(false)
  /** Why something that was asked for has not come. */
  const trouble = ref('')
  /** The backend has told what there is, or the phone knew. */
  const isKnown = ref(messages.value.length > 0)

  const join = (news: ChatMessage[]) => void (messages.value = mergeMessages(messages.value, news))
  function filter(passes: (message: ChatMessage) => boolean): void {
    const rest = messages.value.filter(passes)
    if (rest.length < messages.value.length) messages.value = rest
  }

  const isTold = ({ serverId, status }: ChatMessage) => !!serverId && status === 'sent'
  const lastTold = () => messages.value.findLast(isTold)?.timestamp ?? 0
  /** Up to this time no message is missing; null when none is missing at all. */
  const completeUpTo = ref<number | null>(lastTold())
  let newestQuestion = 0

  async function ask(pageNo: number): Promise<{ rows: ChatMessage[]; isLast: boolean }> {
    const { list = [] } = requireData(await getPage(chatId, { pageNo, pageSize: PAGE_SIZE }))
    // What the user has cleared away ends the history.
    const cleared = chatCache.getLastClearedId(chatId)
    const end = cleared ? list.findIndex(({ id }) => String(id) === cleared) : -1
    const rows = (end < 0 ? list : list.slice(0, end)).map((one) => toChatMessage(one, chatId))
    return { rows, isLast: end >= 0 || list.length < PAGE_SIZE }
  }

  /** Pages from the newest on, until they meet what is there; null when they do not. */
  async function askBackTo(from: number) {
    const found: ChatMessage[] = []
    for (let pageNo = 1; pageNo <= MOST_PAGES; pageNo++) {
      const { rows, isLast } = await ask(pageNo)
      found.push(...rows)
      // A phone that has nothing begins with one page.
      if (!from || isLast || rows.some(({ timestamp }) => timestamp <= from)) return { found, isLast, isJoined: true }
    }
    return { found, isLast: false, isJoined: false }
  }

  /** Notes that from now on something may be missing, until `catchUp` has found it. */
  function lostTouch(): void {
    newestQuestion++
    completeUpTo.value ??= lastTold()
  }

  /** Asks for what came while nobody listened. False when there was no answer that still counts. */
  async function catchUp(): Promise<boolean> {
    lostTouch()
    const mine = newestQuestion
    const connection = chatWebSocketManager.getConnectionNumber()
    try {
      const { found, isLast, isJoined } = await askBackTo(completeUpTo.value!)
      if (mine !== newestQuestion) return false
      const first = found.at(-1)?.timestamp ?? 0
      if (!isJoined) filter((one) => isUnsent(one) || one.timestamp >= first)
      if (isLast) hasMore.value = false
      else if (!isJoined) hasMore.value = true
      join(found)
    } catch (failure) {
      if (mine === newestQuestion) trouble.value = getErrorOrOfflineMessage(failure, '消息没有加载成功')
      return false
    }
    // The rest of an answer that broke off; the backend has told the whole of it.
    filter((one) => one.isMine || !!one.serverId || isGrowing(one))
    completeUpTo.value = null
    isKnown.value = true
    trouble.value = ''
    const lasting = messages.value.filter((one) => isUnsent(one) || one.serverId)
    chatWebSocketManager.saveHistory(chatId, lasting, connection)
    return true
  }

  /** Asks on, page by page, until something older comes. */
  async function loadMore(): Promise<void> {
    if (loadingMore.value || !hasMore.value || !isKnown.value) return
    loadingMore.value = true
    try {
      if (completeUpTo.value !== null && !(await catchUp())) return
      const known = new Set(messages.value.map(({ id }) => id))
      let pageNo = Math.floor(messages.value.filter(isTold).length / PAGE_SIZE)
      let isNew = false
      while (hasMore.value && !isNew) {
        const { rows, isLast } = await ask(++pageNo)
        isNew = rows.some(({ id }) => !known.has(id))
        if (isLast) hasMore.value = false
        join(rows)
      }
      trouble.value = ''
    } catch (failure) {
      trouble.value = getErrorOrOfflineMessage(failure, '更早的消息没有加载成功')
    } finally {
      loadingMore.value = false
    }
  }

  const isComplete = computed(() => completeUpTo.value === null)
  return { messages, hasMore, loadingMore, trouble, isKnown, isComplete, join, filter, lostTouch, catchUp, loadMore }
}

export type History = ReturnType<typeof createHistory>
