import { computed } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { countUnreadNotices } from '../../data/users/unread-notices'
import { isLoggedIn } from '../../services/session'
import { createResponseCache } from '../../services/response-cache'

/** Loads the number of unread notices. */
export function useUnreadCount() {
  const requestUnreadCount = async () => {
    const reply = await countUnreadNotices()
    return { ...reply, data: reply.data ?? 0 }
  }
  const unreadCount = useRecord(requestUnreadCount, { cache: createResponseCache('unread_notices') })
  return {
    unreadMessageCount: computed(() => unreadCount.data.value ?? 0),
    fetchUnreadMessageCount: async () => void (isLoggedIn() && (await unreadCount.refresh())),
  }
}
