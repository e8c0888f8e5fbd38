import { computed, shallowRef } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import type { DeviceLogRecord } from '../../../data/devices/device'
import { formatMessageDetails, toMessageEntry, type MessageHistoryEntry } from '../../../data/devices/device-messages'
import type { ApiResponse, PageQuery, PageResult } from '../../../services/reply'
import { storage } from '../../../shell/storage'
import { askUser, showToast } from '../../../shell/overlays'

/** Asks for one page of what was done with a device. */
type AskForLogs = (page: PageQuery) => Promise<ApiResponse<PageResult<DeviceLogRecord>>>

/** What was done with a device, page by page, among what the phone has kept of a pet's messages; newest first. */
export function useMessageHistory(askForLogs: AskForLogs) {
  const logs = usePagedList(askForLogs, {
    pageSize: 20,
    toItems: (records) => records.map(toMessageEntry),
    failed: '加载日志失败',
  })
  const kept = shallowRef<readonly MessageHistoryEntry[]>([])

  const messageHistory = computed(() =>
    [...logs.items.value, ...kept.value].sort((one, other) => other.timestamp - one.timestamp),
  )

  function loadMessageHistory(petId: string): void {
    const stored = petId && storage.get<MessageHistoryEntry[]>(`message_history_pet_${petId}`)
    kept.value = Array.isArray(stored) ? stored : []
  }

  const trouble = computed(() => logs.errorMessage.value || logs.loadMoreError.value)

  async function load(page: () => Promise<boolean>): Promise<void> {
    if (!(await page()) && trouble.value) showToast({ title: trouble.value, type: 'error', simple: true })
  }

  function confirmClearMessageLog(): void {
    logs.clear()
    kept.value = []
  }

  return {
    messageHistory,
    unreadMessageCount: computed(() => kept.value.filter((one) => !one.read).length),
    deviceLogsHasMore: logs.hasMore,
    isLoadingDeviceLogs: computed(() => logs.isLoading.value || logs.isLoadingMore.value),
    deviceLogsLoadFailed: computed(() => !!trouble.value),
    loadMessageHistory,

    /** From the first page, also for another device. */
    retryLoadDeviceLogs(): Promise<void> {
      logs.clear()
      return load(logs.refresh)
    },
    loadMoreDeviceLogs: () => load(logs.loadMore),
    confirmClearMessageLog,

    showMessageDetail: (entry: MessageHistoryEntry) =>
      askUser({
        title: entry.title,
        content: formatMessageDetails(entry),
        confirmText: '知道了',
        showCancel: false,
      }),
  }
}
