import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { createLoaderForLatestReply, requireData } from '../../composables/latest-loader'
import { mergeServerChats, toChatListItem } from '../../data/chat/chat-list'
import { listConversations } from '../../data/chat/conversation'
import { getMessagePreview } from '../../data/chat/message'
import { formatChatListTime } from '../../data/general/time-labels'
import { chatCache, type ChatListItem } from '../../services/chat-cache'
import { chatWebSocketManager, type ChatSocketFrame, type OutgoingMessage } from '../../services/chat-connection'
import { buildDraftKey } from '../../services/session'
import { usePage } from '../../shell/page'
import { storage } from '../../shell/storage'

/**
 * Milliseconds for which the chat list is not requested again. Meanwhile, new messages arrive over the chat connection.
 */
const SYNC_INTERVAL = 300_000

/**
 * Returns a row of the chat list with the user's draft or the newest cached message, which may be newer than the row.
 */
function updateRowFromCache(row: ChatListItem): ChatListItem {
  const lastMessage = chatCache.getLatestMessage(row.id)
  const isNewer = lastMessage && lastMessage.timestamp > row.timestamp
  const timestamp = isNewer ? lastMessage.timestamp : row.timestamp
  const isJustStarted = row.lastTime === '刚刚' && Date.now() - timestamp < 60_000
  return {
    ...row,
    lastMessage:
      (row.isDraft && storage.get<string>(buildDraftKey(`chat_${row.id}`))) ||
      (isNewer ? getMessagePreview(lastMessage) : row.lastMessage),
    lastTime: timestamp && !isJustStarted ? formatChatListTime(timestamp) : row.lastTime,
    timestamp,
  }
}

/**
 * Returns the user's chats: first from the cache, then from the backend. The list also changes when a message arrives.
 */
export function useChatList() {
  const chatList = shallowRef<ChatListItem[]>([])
  const isKnown = ref(false)
  const isLoading = ref(false)
  const errorMessage = ref('')
  const searchText = ref('')

  function showCachedList() {
    const cachedRows = chatCache.getCachedChatList()
    chatList.value = (cachedRows ?? []).map(updateRowFromCache)
    isKnown.value = !!cachedRows?.length || (isKnown.value && !!cachedRows)
  }

  const listLoader = createLoaderForLatestReply({ reloadData: () => {}, clearData: showCachedList, failed: '加载失败' })

  /** Loads the chats from the backend, unless that was done a few minutes ago. Never rejects. */
  async function loadChatList() {
    showCachedList()
    if (isKnown.value && Date.now() - (chatCache.getLastSyncTime() ?? 0) < SYNC_INTERVAL) return
    const rowsAtRequest = chatCache.getCachedChatList()
    isLoading.value = true
    const result = await listLoader.load(async () => requireData(await listConversations(isKnown.value)))
    if (!result) return
    isLoading.value = false
    errorMessage.value = result.errorMessage
    if (!result.data) return
    chatCache.saveChatListToCache(mergeServerChats(result.data.map(toChatListItem), rowsAtRequest))
    chatCache.updateLastSyncTime()
    isKnown.value = true
    showCachedList()
  }

  const page = usePage()
  const isPageShown = () => page?.isShown ?? true
  onScopeDispose(chatCache.onMessage(({ action }) => action.startsWith('chat') && showCachedList()))

  /** Loads the chats again when the connection is back, because messages may have been missed in the meantime. */
  function reloadAfterReconnecting(isConnected: boolean) {
    if (!isConnected || !isPageShown()) return
    chatCache.removeLastSyncTime()
    void loadChatList()
  }
  onScopeDispose(chatWebSocketManager.onConnectionChange(reloadAfterReconnecting))

  /** Loads the chats again if a message belongs to none of them, because its chat was started on another phone. */
  function loadChatOfUnknownMessage(frame: ChatSocketFrame | OutgoingMessage) {
    if (frame.type !== 'chat_message' || !isPageShown()) return
    if (!chatList.value.some(({ id }) => id === frame.data.chatId)) void loadChatList()
  }
  onScopeDispose(chatWebSocketManager.onMessage(loadChatOfUnknownMessage))

  const filteredChatList = computed(() => {
    const searchWord = searchText.value.trim().toLowerCase()
    const containsSearchWord = (text: string) => text.toLowerCase().includes(searchWord)
    const matchingChats = chatList.value.filter(
      ({ name, lastMessage }) => name && (!searchWord || containsSearchWord(name) || containsSearchWord(lastMessage)),
    )
    return [...matchingChats.filter(({ pinned }) => pinned), ...matchingChats.filter(({ pinned }) => !pinned)]
  })

  return {
    searchText,
    filteredChatList,
    /** The list for the `source` prop of `<LoadedContent>`. */
    source: { data: chatList, isKnown, isLoading, errorMessage, refresh: loadChatList },
  }
}
