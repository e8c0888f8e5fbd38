import { computed, ref, shallowRef } from 'vue'
import type { ApiResponse, PageQuery } from '../services/reply'
import type { ResponseCache } from '../services/response-cache'
import { createPageCounter } from './page-counter'
import { createLoaderForLatestReply, requireData } from './latest-loader'

type Identified = { id: string | number }

/** One page of a list in any of the forms that the backend uses. */
export type PageOf<Raw> =
  Raw[] | { list?: Raw[] | null; records?: Raw[] | null; data?: PageOf<Raw> | null; total?: number | null }

interface PagedListOptions<Raw, Item> {
  /**
   * Number of rows that are requested for each page. Page numbers start at 1. If an endpoint starts at 0 or needs an
   * offset, the function that sends the request must convert them.
   */
  pageSize?: number
  /** Converts the records of a page into the items of the list. May request more data for them. */
  toItems?: (records: Raw[]) => Item[] | Promise<Item[]>
  /**
   * Requests details that are shown later than the rows themselves. Returns the additional fields with the row's id.
   */
  loadDetails?: (rows: Item[]) => Promise<(Partial<Item> & Identified)[]>
  /**
   * Returns the values that decide what the list contains, such as a tab or a search word. The list loads again when
   * they change. Debounce typed text with `useDebounced`.
   */
  getFilters?: () => unknown
  /** Stores the first page, which is shown until the backend replies. */
  cache?: ResponseCache
  /** Shown if an error has no message of its own. */
  failed?: string
}

/** Largest page size that the backend accepts. */
const MAX_PAGE_SIZE = 100

function getRecords<Raw>(page: PageOf<Raw>): Raw[] {
  if (Array.isArray(page)) return page
  return page.list ?? page.records ?? (page.data ? getRecords(page.data) : [])
}

/** Removes duplicate rows. Each row keeps its first position, but has the fields of its last version. */
function removeDuplicates<Item extends Identified>(rows: Item[]): Item[] {
  return [...new Map(rows.map((row) => [String(row.id), row])).values()]
}

/**
 * Returns the rows that a refresh has not loaded again, because it requests only the first `requestedCount` rows of a
 * long list. They stay at the end of the list.
 */
function getRowsMissedByRefresh<Item extends Identified>(
  loadedRows: Item[],
  refreshedRows: Item[],
  requestedCount: number,
): Item[] {
  if (loadedRows.length <= requestedCount) return []
  const ids = new Set(refreshedRows.map(({ id }) => String(id)))
  return loadedRows.slice(loadedRows.findLastIndex(({ id }) => ids.has(String(id))) + 1)
}

/**
 * Loads a list from the backend page by page. Only the reply to the latest request counts: earlier requests, for example
 * for another tab or another user, are ignored.
 *
 * The functions that load data resolve to true if they have loaded something. They never reject. The component
 * `<PagedList :list="spaces">` shows the list and keeps it up to date.
 *
 *     const spaces = usePagedList((page) => listSpaces({ ...page, kind: kind.value }), {
 *       getFilters: () => kind.value,
 *     })
 */
export function usePagedList<Raw, Item extends Identified = Raw & Identified>(
  requestPage: (page: PageQuery) => Promise<ApiResponse<PageOf<Raw>>>,
  { pageSize = 10, toItems, loadDetails, getFilters, cache, failed }: PagedListOptions<Raw, Item> = {},
) {
  /** The loaded rows. Each change creates a new array. */
  const items = shallowRef<Item[]>([])
  const total = ref(0)
  const hasMore = ref(false)
  /** Whether `items` comes from the backend or the cache. Then an empty array means that the list is empty. */
  const isKnown = ref(false)
  const runningRequest = ref<'' | 'refresh' | 'more'>('')
  /** Error message of the last refresh, or "". */
  const errorMessage = ref('')
  /**
   * Whether the record that contains the list was deleted, or the user may no longer see it. The rows are removed too.
   */
  const isGone = ref(false)
  /** Error message of the last request for another page, or "". */
  const loadMoreError = ref('')
  /**
   * Changes that the user has made since the latest request, by id. Its reply may not contain them yet. Null for
   * removed rows.
   */
  const recentChanges = new Map<string, Partial<Item> | null>()

  const loader = createLoaderForLatestReply({
    getRequestKey: getFilters,
    reloadData: loadNewlySelectedList,
    clearData: clearList,
    failed,
  })
  const maxPagesPerRequest = Math.floor(MAX_PAGE_SIZE / pageSize)
  const pageCounter = createPageCounter(pageSize)

  function showRows(rows: Item[], newTotal: number) {
    const firstPage = rows.slice(0, pageSize)
    // The cache contains only the first page, so it isn't written again if only later rows have changed.
    const isFirstPageCached =
      isKnown.value && newTotal === total.value && firstPage.every((row, index) => row === items.value[index])
    items.value = rows
    total.value = newTotal
    isKnown.value = true
    if (!isFirstPageCached) cache?.setCachedData({ rows: firstPage, total: newTotal })
  }

  function resetStateExceptRows() {
    loader.ignoreRunningRequests()
    runningRequest.value = errorMessage.value = loadMoreError.value = ''
    total.value = 0
    pageCounter.restartPageCount(0)
    hasMore.value = isKnown.value = isGone.value = false
  }

  /** Removes all rows, for example at sign-out. */
  function clearList() {
    resetStateExceptRows()
    items.value = []
  }

  /** Loads another list, for example after the tab has changed. The old rows stay visible until there are new ones. */
  function loadNewlySelectedList() {
    resetStateExceptRows()
    void refreshList()
  }

  function showCachedRows() {
    const cached = cache?.getCachedData<{ rows?: Item[]; total: number }>()
    if (!cached?.rows) return
    items.value = cached.rows
    total.value = cached.total
    isKnown.value = true
  }

  async function loadAndShowDetails(rows: Item[]) {
    const details = new Map((await loadDetails!(rows)).map((fields) => [String(fields.id), fields]))
    // The user may have signed out or selected another list in the meantime.
    if (!isKnown.value) return
    showRows(
      items.value.map((row) => ({ ...row, ...details.get(String(row.id)) })),
      total.value,
    )
  }

  const getNextPage = (): PageQuery => ({ pageNo: pageCounter.getNextPageNumber(), pageSize })

  async function loadRows(kind: 'refresh' | 'more', page: PageQuery): Promise<boolean> {
    runningRequest.value = kind
    recentChanges.clear()
    const result = await loader.load(async () => {
      const data = requireData(await requestPage(page))
      const records = getRecords(data)
      return {
        rows: toItems ? await toItems(records) : (records as unknown as Item[]),
        isFullPage: records.length >= page.pageSize,
        total: Array.isArray(data) ? undefined : data.total,
      }
    })
    if (!result) return false
    runningRequest.value = ''
    const shownError = kind === 'refresh' ? errorMessage : loadMoreError
    shownError.value = result.errorMessage
    isGone.value = result.isGone
    const { data: reply } = result
    if (!reply) {
      if (result.isGone) {
        if (isKnown.value) cache?.setCachedData(null)
        isKnown.value = hasMore.value = false
        total.value = 0
        errorMessage.value = result.errorMessage
      }
      if (!isKnown.value) items.value = []
      return false
    }

    const hasRemovedRows = [...recentChanges.values()].includes(null)
    const deletedByOthers = kind === 'more' ? Math.max(0, total.value - (reply.total ?? total.value)) : 0
    if (deletedByOthers) {
      total.value -= deletedByOthers
      pageCounter.recountPagesWithoutDeletedRows(deletedByOthers, items.value.length)
    }
    // When rows are removed, later rows move to an earlier page, so this reply may lack some of them. Ignores the reply
    // and requests the page that is needed now.
    if (kind === 'more' && (hasRemovedRows || deletedByOthers)) return loadRows('more', getNextPage())

    // Keeps the details of a row until `loadDetails` has loaded them again.
    const rowsWithDetails = new Map(loadDetails && items.value.map((row) => [String(row.id), row]))
    const newRows = reply.rows
      .filter(({ id }) => recentChanges.get(String(id)) !== null)
      .map((row) => ({ ...rowsWithDetails.get(String(row.id)), ...row, ...recentChanges.get(String(row.id)) }))
    const rowsBefore = kind === 'more' ? items.value : []
    const rowsAfter =
      kind === 'refresh' && isKnown.value ? getRowsMissedByRefresh(items.value, newRows, page.pageSize) : []
    const rows = removeDuplicates([...rowsBefore, ...newRows, ...rowsAfter])
    showRows(rows, (reply.total ?? rows.length) - (reply.rows.length - newRows.length))
    if (kind === 'more') pageCounter.addLoadedPage()
    else pageCounter.restartPageCount(page.pageSize + rowsAfter.length)
    const hasNewRows = items.value.length > rowsBefore.length
    if (!hasNewRows && pageCounter.wasLastPageLoadedTwice()) return loadRows('more', getNextPage())
    // A page without new rows ends the list, even if the total is larger.
    hasMore.value =
      hasNewRows && (reply.total ? pageCounter.subtractDeletedRows(items.value.length) < total.value : reply.isFullPage)
    if (hasRemovedRows) pageCounter.recountPages(items.value.length)
    if (loadDetails) void loadAndShowDetails(newRows)
    return true
  }

  /** Loads the list again. One request contains all pages that are already loaded, up to 100 rows. */
  function refreshList() {
    if (!isKnown.value) showCachedRows()
    const pages = isKnown.value ? Math.ceil(items.value.length / pageSize) : 1
    return loadRows('refresh', { pageNo: 1, pageSize: pageSize * Math.min(Math.max(1, pages), maxPagesPerRequest) })
  }

  /** Loads the next page. */
  const loadMore = async () => !runningRequest.value && hasMore.value && loadRows('more', getNextPage())

  /** Changes fields of a row. Call this after the backend has saved the user's changes. */
  function updateRow(id: Item['id'], changes: Partial<Item>) {
    const key = String(id)
    recentChanges.set(key, { ...recentChanges.get(key), ...changes })
    if (!isKnown.value) return
    const rows = items.value.map((item) => (String(item.id) === key ? { ...item, ...changes } : item))
    showRows(rows, total.value)
  }

  /** Removes a row. Call this after the backend has deleted the record. */
  function removeRow(id: Item['id']) {
    const key = String(id)
    recentChanges.set(key, null)
    const rows = items.value.filter((item) => String(item.id) !== key)
    if (!isKnown.value || rows.length === items.value.length) return
    showRows(rows, total.value - 1)
    pageCounter.recountPages(rows.length)
  }

  return {
    items,
    /** The rows for `LoadedContent`, or null while nothing is loaded. */
    data: computed(() => (isKnown.value || items.value.length ? items.value : null)),
    total,
    hasMore,
    isKnown,
    errorMessage,
    isGone,
    loadMoreError,
    isLoading: computed(() => runningRequest.value === 'refresh'),
    isLoadingMore: computed(() => runningRequest.value === 'more'),
    refresh: refreshList,
    loadMore,
    change: updateRow,
    remove: removeRow,
    clear: clearList,
  }
}
export type PagedList<Item extends Identified> = ReturnType<typeof usePagedList<unknown, Item>>
