import { computed, shallowRef } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import type { DeviceLogRecord } from '../../../data/devices/device'
import { formatMessageDetails, toMessageEntry, type MessageHistoryEntry } from '../../../data/devices/device-messages'
import type { ApiResponse, PageQuery, PageResult } from '../../../services/reply'
import { storage } from '../../../shell/storage'
import { askUser, showToast } from '../../../shell/overlays'

/** Requests one page of a device's log. */
type LoadLogPage = (page: PageQuery) => Promise<ApiResponse<PageResult<DeviceLogRecord>>>

const toMessageEntries = (records: DeviceLogRecord[]) => records.map(toMessageEntry)

/**
 * Returns one list with the log of a device and the messages that the phone has stored for a pet. The newest entries
 * come first. The log is loaded page by page.
 */
export function useMessageHistory(loadLogPage: LoadLogPage) {
  const logs = usePagedList(loadLogPage, {
    pageSize: 20,
    toItems: toMessageEntries,
    failed: '加载日志失败',
  })
  const storedMessages = shallowRef<readonly MessageHistoryEntry[]>([])

  const messageHistory = computed(() =>
    [...logs.items.value, ...storedMessages.value].sort((a, b) => b.timestamp - a.timestamp),
  )

  function loadMessageHistory(petId: string): void {
    const stored = petId && storage.get<MessageHistoryEntry[]>(`message_history_pet_${petId}`)
    storedMessages.value = Array.isArray(stored) ? stored : []
  }

  const errorMessage = computed(() => logs.errorMessage.value || logs.loadMoreError.value)

  async function loadLogOrShowError(loadPage: () => Promise<boolean>): Promise<void> {
    if (!(await loadPage()) && errorMessage.value) showToast({ title: errorMessage.value, type: 'error', simple: true })
  }

  /** Empties the displayed list, after the user has confirmed that. Stored messages are not deleted. */
  function confirmClearMessageLog(): void {
    logs.clear()
    storedMessages.value = []
  }

  return {
    messageHistory,
    unreadMessageCount: computed(() => storedMessages.value.filter((message) => !message.read).length),
    deviceLogsHasMore: logs.hasMore,
    isLoadingDeviceLogs: computed(() => logs.isLoading.value || logs.isLoadingMore.value),
    deviceLogsLoadFailed: computed(() => !!errorMessage.value),
    loadMessageHistory,

    /** Loads the log again from the first page. The device may have changed since the last time. */
    retryLoadDeviceLogs(): Promise<void> {
      logs.clear()
      return loadLogOrShowError(logs.refresh)
    },
    loadMoreDeviceLogs: () => loadLogOrShowError(logs.loadMore),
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
