import { computed, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { countUnreadNoticesOfType, type NotifyTab } from '../../data/users/notice'
import { runtime } from '../../shell/system'

/** How many notices of each kind wait to be read. The app's icon loses its number once there is none. */
export function useUnreadKinds(tabs: Readonly<Ref<NotifyTab[]>>) {
  const counts = useRecord(async () => {
    const replies = await Promise.all(tabs.value.map(({ value }) => countUnreadNoticesOfType(value)))
    return { code: 0, data: replies.map(({ data }) => data ?? 0) }
  })
  const hasUnread = computed(() => !!counts.data.value?.some(Boolean))

  async function refreshCounts() {
    if ((await counts.refresh()) && !hasUnread.value) runtime.setBadge(0)
  }

  return {
    hasUnread,
    countOf: (tab: NotifyTab) => counts.data.value?.[tabs.value.indexOf(tab)] ?? 0,
    refreshCounts,
  }
}
