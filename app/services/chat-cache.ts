import { log } from '../shell/log'
import { storage } from '../shell/storage'

const LISTS = ['chat_list_cache_user_', 'chat_messages_index_user_', 'chat_list_last_sync_time_user_']
const isChat = (key: string) =>
  LISTS.some((start) => key.startsWith(start)) || (key.startsWith('chat_messages_') && key.includes('_user_'))

/** The chats that this phone keeps, apart for each user. */
export const chatCache = {
  /** Forgets the chats of everybody who ever used this phone. */
  clearAll(): void {
    const keys = storage.keys().filter(isChat)
    for (const key of keys) storage.remove(key)
    log('log', 'services/chat-cache', `已清理${keys.length}项`)
  },
}
