import { computed } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { countUnreadNotices } from '../../data/users/unread-notices'
import { isLoggedIn } from '../../services/session'
import { createResponseCache } from '../../services/response-cache'

/** Notices that wait to be read. */
export function useUnreadCount() {
  const ask = async () => {
    const reply = await countUnreadNotices()
    return { ...reply, data: reply.data ?? 0 }
  }
  const count = useRecord(ask, { cache: createResponseCache('unread_notices') })
  return {
    unreadMessageCount: computed(() => count.data.value ?? 0),
    fetchUnreadMessageCount: async () => void (isLoggedIn() && (await count.refresh())),
  }
}
