import { ref } from 'vue'
import { countUnreadNotices } from '../../data/notice'
import { succeeded } from '../../services/reply'
import { currentSession, isLoggedIn } from '../../services/session'

/** Notices that wait to be read. */
export function useUnreadCount() {
  const unreadMessageCount = ref(0)

  async function fetchUnreadMessageCount() {
    if (!isLoggedIn()) return void (unreadMessageCount.value = 0)
    const session = currentSession()
    const reply = await countUnreadNotices().catch(() => ({ code: 0, data: 0 }))
    if (succeeded(reply) && session === currentSession()) unreadMessageCount.value = reply.data || 0
  }

  return { unreadMessageCount, fetchUnreadMessageCount }
}
