import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { createLatestLoader, requireData } from '../../composables/latest-loader'
import { mergeServerChats, toChatListItem } from '../../data/chat/chat-list'
import { listConversations } from '../../data/chat/conversation'
import { getMessagePreview } from '../../data/chat/message'
import { formatChatListTime } from '../../data/general/time-labels'
import { chatCache, type ChatListItem } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { buildDraftKey } from '../../services/session'
import { usePage } from '../../shell/page'
import { storage } from '../../shell/storage'

/** ms for which the list needs no other look while the connection tells what is new. */
const SYNC_INTERVAL = 300_000

/** A row as it is drawn: with the newest that the phone knows of its chat. */
function shownRow(row: ChatListItem): ChatListItem {
  const last = chatCache.getLatestMessage(row.id)
  const isNewer = last && last.timestamp > row.timestamp
  const timestamp = isNewer ? last.timestamp : row.timestamp
  const isJustBegun = row.lastTime === '刚刚' && Date.now() - timestamp < 60_000
  return {
    ...row,
    lastMessage:
      (row.isDraft && storage.get<string>(buildDraftKey(`chat_${row.id}`))) ||
      (isNewer ? getMessagePreview(last) : row.lastMessage),
    lastTime: timestamp && !isJustBegun ? formatChatListTime(timestamp) : row.lastTime,
    timestamp,
  }
}

/** The user's chats: at once as the phone knows them, then as the backend tells them, and always with what is new. */
export function useChatList() {
  const chatList = shallowRef<ChatListItem[]>([])
  const isKnown = ref(false)
  const isLoading = ref(false)
  const trouble = ref('')
  const searchText = ref('')

  function showCached() {
    const cached = chatCache.getCachedChatList()
    chatList.value = (cached ?? []).map(shownRow)
    isKnown.value = !!cached?.length || (isKnown.value && !!cached)
  }

  const questions = createLatestLoader({ reload: () => {}, clear: showCached, failed: '加载失败' })

  /** Asks the backend, unless the list was right a moment ago. Never rejects. */
  async function loadChatList() {
    showCached()
    if (isKnown.value && Date.now() - (chatCache.getLastSyncTime() ?? 0) < SYNC_INTERVAL) return
    const before = chatCache.getCachedChatList()
    isLoading.value = true
    const outcome = await questions.load(async () => requireData(await listConversations(isKnown.value)))
    if (!outcome) return
    isLoading.value = false
    trouble.value = outcome.errorMessage
    if (!outcome.data) return
    chatCache.saveChatListToCache(mergeServerChats(outcome.data.map(toChatListItem), before))
    chatCache.updateLastSyncTime()
    isKnown.value = true
    showCached()
  }

  const page = usePage()
  const isShown = () => page?.isShown ?? true
  onScopeDispose(chatCache.onMessage(({ action }) => action.startsWith('chat') && showCached()))
  onScopeDispose(
    chatWebSocketManager.onConnectionChange((isOpen) => {
      if (!isOpen || !isShown()) return
      // Nobody has told what was said since the last answer.
      chatCache.removeSyncTime()
      void loadChatList()
    }),
  )
  onScopeDispose(
    chatWebSocketManager.onMessage((told) => {
      if (told.type !== 'chat_message' || !isShown()) return
      // Begun on another phone.
      if (!chatList.value.some(({ id }) => id === told.data.chatId)) void loadChatList()
    }),
  )

  const filteredChatList = computed(() => {
    const wanted = searchText.value.trim().toLowerCase()
    const has = (text: string) => text.toLowerCase().includes(wanted)
    const found = chatList.value.filter(({ name, lastMessage }) => name && (!wanted || has(name) || has(lastMessage)))
    return [...found.filter(({ pinned }) => pinned), ...found.filter(({ pinned }) => !pinned)]
  })

  return {
    searchText,
    filteredChatList,
    /** For `LoadedContent`. */
    source: { data: chatList, isKnown, isLoading, errorMessage: trouble, refresh: loadChatList },
  }
}
