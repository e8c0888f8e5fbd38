import { ref, shallowRef } from 'vue'
import type { ApiResponse } from '../services/reply'
import type { ResponseCache } from '../services/response-cache'
import { createLoaderForLatestReply, requireData } from './latest-loader'

interface RecordOptions {
  /** Returns the values that decide which record is loaded, such as its id. When they change, another one is loaded. */
  getRecordKey?: () => unknown
  /** Stores the record, which is shown until the backend replies. */
  cache?: ResponseCache
  /** Shown if an error has no message of its own. */
  failed?: string
}

/**
 * Loads one record from the backend, such as a pet, a balance or a list without pages. Only the reply to the latest
 * request counts, and only while the same user is signed in. The component `<LoadedContent :source="pet">` shows the
 * record or a placeholder, and keeps it up to date.
 *
 *     const pet = useRecord(() => getPet(id.value), { getRecordKey: () => id.value })
 *
 * `requestRecord` can return null if there is nothing to load.
 */
export function useRecord<Data>(
  requestRecord: () => Promise<ApiResponse<Data>> | null,
  { getRecordKey, cache, failed }: RecordOptions = {},
) {
  /** The record. Replaced by a new object only when a field has changed. */
  const data = shallowRef<Data | null>(null)
  /** Whether there is a record, from the backend or the cache. */
  const isKnown = ref(false)
  /** Whether `data` comes from the cache, because the backend has not replied yet. */
  const isFromCache = ref(false)
  const isLoading = ref(false)
  /** Message of the last error for the user, or "". */
  const errorMessage = ref('')
  /** Whether the record was deleted or the user may no longer see it. */
  const isGone = ref(false)
  /** Whether the backend could be reached, but has not returned the record. */
  const isRefused = ref(false)
  /** Changes that the user has made since the latest request. Its reply may not contain them yet. */
  let recentChanges: ((record: Data) => Data)[] = []
  /**
   * Resolves the promise of the last call of `refreshRecord`. If it is called again before the reply arrives, the
   * older promise gets the result of the newer call.
   */
  let resolveLastRefresh: ((newerRefresh: Promise<boolean>) => void) | undefined

  const loader = createLoaderForLatestReply({
    getRequestKey: getRecordKey,
    reloadData: loadNewlySelectedRecord,
    clearData: clearRecord,
    failed,
  })

  /** Shows a record. Returns whether it differs from the shown one. */
  function showRecord(record: Data): boolean {
    const hasChanged = !isKnown.value || JSON.stringify(record) !== JSON.stringify(data.value)
    if (hasChanged) data.value = record
    isKnown.value = true
    return hasChanged
  }

  function showAndCacheRecord(record: Data) {
    if (showRecord(record)) cache?.setCachedData(record)
  }

  /** Shows the cached record. Another page may have changed it. */
  function showCachedRecord() {
    const cached = cache?.getCachedData<Data>()
    if (cached !== undefined && cached !== null && showRecord(cached)) isFromCache.value = true
  }

  function clearRecord() {
    loader.ignoreRunningRequests()
    data.value = null
    errorMessage.value = ''
    isKnown.value = isFromCache.value = isLoading.value = isGone.value = isRefused.value = false
  }

  /** Loads the record that the page needs now. The old one stays visible until the new one arrives. */
  function loadNewlySelectedRecord() {
    isKnown.value = false
    errorMessage.value = ''
    void refreshRecord()
  }

  /**
   * Loads the record again. Resolves to true if it was loaded or there is nothing to load. If this is called several
   * times, all calls get the result of the last one. Never rejects.
   */
  function refreshRecord(): Promise<boolean> {
    const resolvePrevious = resolveLastRefresh
    const result = new Promise<boolean>((resolve) => {
      resolveLastRefresh = resolve
      void loadRecord().then(resolve)
    })
    resolvePrevious?.(result)
    return result
  }

  async function loadRecord(): Promise<boolean> {
    showCachedRecord()
    recentChanges = []
    isLoading.value = true
    const result = await loader.load(async () => {
      const reply = requestRecord()
      return reply && requireData(await reply)
    })
    if (!result) return false
    const { data: record } = result
    isLoading.value = false
    errorMessage.value = result.errorMessage
    isGone.value = result.isGone
    isRefused.value = result.isRefused
    if (result.isGone && isKnown.value) cache?.setCachedData(null)
    if (result.isGone || record === null) isKnown.value = false
    if (record === undefined || record === null) {
      if (!isKnown.value) data.value = null
      return record === null
    }
    isFromCache.value = false
    showAndCacheRecord(recentChanges.reduce<Data>((changed, applyChange) => applyChange(changed), record))
    return true
  }

  /**
   * Changes fields of the record. Call this after the backend has saved the user's changes. If the new value depends on
   * the old one, for example a list without one row, pass a function: the record may have changed in the meantime.
   */
  function changeRecord(changes: Partial<Data> | ((record: Data) => Partial<Data>)) {
    const mergeChangesInto = (record: Data) => ({
      ...record,
      ...(typeof changes === 'function' ? changes(record) : changes),
    })
    recentChanges.push(mergeChangesInto)
    if (isKnown.value) showAndCacheRecord(mergeChangesInto(data.value!))
  }

  return {
    data,
    isKnown,
    isFromCache,
    isLoading,
    errorMessage,
    isGone,
    isRefused,
    showCachedRecord,
    refresh: refreshRecord,
    change: changeRecord,
    clear: clearRecord,
  }
}
