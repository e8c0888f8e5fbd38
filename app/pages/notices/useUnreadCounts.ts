import { computed, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { countUnreadNoticesOfType, type NotifyTab } from '../../data/users/notice'
import { runtime } from '../../shell/system'

/**
 * Provides the number of unread notices for each type. When there are none left, removes the number from the app's
 * icon.
 */
export function useUnreadCounts(tabs: Readonly<Ref<NotifyTab[]>>) {
  const counts = useRecord(async () => {
    const replies = await Promise.all(tabs.value.map(({ value }) => countUnreadNoticesOfType(value)))
    return { code: 0, data: replies.map(({ data }) => data ?? 0) }
  })
  const hasUnread = computed(() => !!counts.data.value?.some(Boolean))

  async function refreshUnreadCounts() {
    if ((await counts.refresh()) && !hasUnread.value) runtime.setBadge(0)
  }

  return {
    hasUnread,
    getUnreadCount: (tab: NotifyTab) => counts.data.value?.[tabs.value.indexOf(tab)] ?? 0,
    refreshUnreadCounts,
  }
}
