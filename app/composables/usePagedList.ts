import { computed, onScopeDispose, ref, type Ref } from 'vue'
import { succeeded, type ApiResponse, type PageQuery, type PageResult } from '../services/reply'
import { currentSession } from '../services/session'

type Identified = { id: string | number }

interface PagedListOptions<Raw, Item> {
  pageSize?: number
  /** Makes of a record what the list shows. */
  read?: (record: Raw) => Item
}

/** The backend takes no larger page. */
const LARGEST_PAGE = 100

/** New versions stand where the old ones stood; what is new comes last. */
function mergeById<Item extends Identified>(known: Item[], fresh: Item[]): Item[] {
  const merged = new Map(known.map((item) => [String(item.id), item]))
  for (const item of fresh) merged.set(String(item.id), item)
  return [...merged.values()]
}

/**
 * A list that the backend hands out page by page. Only the newest answer counts: whatever was asked before it, for
 * another tab, another search or another user, changes nothing.
 *
 * Each call answers true when it changed the list and false when it was overtaken or there was nothing to do; it
 * rejects when it failed, and the list stays as it was.
 *
 *     const { items, hasMore, reload, loadMore } = usePagedList((page) => listSpaces({ ...page, kind: kind.value }))
 */
export function usePagedList<Raw extends Identified, Item extends Identified = Raw>(
  ask: (page: PageQuery) => Promise<ApiResponse<PageResult<Raw>>>,
  { pageSize = 10, read = (record) => record as unknown as Item }: PagedListOptions<Raw, Item> = {},
) {
  const items = ref([]) as Ref<Item[]>
  const total = ref(0)
  const hasMore = ref(false)
  /** The list, also an empty one, is what the backend said. */
  const hasLoaded = ref(false)
  /** The last load did not come through; the list is what it was before. */
  const hasFailed = ref(false)
  const running = ref<'' | 'anew' | 'more'>('')
  /** The last page that arrived. */
  let pageNo = 0
  let newest = 0

  async function load(kind: 'anew' | 'more', page: PageQuery): Promise<boolean> {
    const mine = ++newest
    const session = currentSession()
    const isOvertaken = () => mine !== newest || session !== currentSession()
    running.value = kind
    hasFailed.value = false
    try {
      const reply = await ask(page)
      if (isOvertaken()) return false
      if (!succeeded(reply) || !reply.data) throw reply
      const known = kind === 'more' ? items.value : []
      items.value = mergeById(known, (reply.data.list ?? []).map(read))
      hasLoaded.value = true
      total.value = reply.data.total ?? (kind === 'more' ? total.value : 0)
      pageNo = (page.pageNo * page.pageSize) / pageSize
      // A page that brings nothing new ends the list, whatever the total says.
      hasMore.value = items.value.length > known.length && items.value.length < total.value
      return true
    } catch (failure) {
      if (isOvertaken()) return false
      hasFailed.value = true
      throw failure
    } finally {
      if (mine === newest) running.value = ''
    }
  }

  /** Starts over with the first page. */
  const reload = () => load('anew', { pageNo: 1, pageSize })

  /** Brings what is on the screen up to date: all pages that the user has scrolled through, in one call. */
  function refresh() {
    const pages = Math.min(Math.max(1, pageNo), Math.floor(LARGEST_PAGE / pageSize))
    return load('anew', { pageNo: 1, pageSize: pages * pageSize })
  }

  /** Adds the next page. */
  const loadMore = async () => !running.value && hasMore.value && load('more', { pageNo: pageNo + 1, pageSize })

  /** Empties the list, for a choice to which nothing of it belongs. */
  function clear() {
    newest++
    running.value = ''
    items.value = []
    total.value = pageNo = 0
    hasMore.value = hasLoaded.value = hasFailed.value = false
  }

  onScopeDispose(() => newest++)

  return {
    items,
    total,
    hasMore,
    hasLoaded,
    hasFailed,
    isLoading: computed(() => running.value === 'anew'),
    isLoadingMore: computed(() => running.value === 'more'),
    reload,
    refresh,
    loadMore,
    clear,
  }
}
