import { computed, ref, shallowRef } from 'vue'
import type { ApiResponse, PageQuery } from '../services/reply'
import type { ResponseCache } from '../services/response-cache'
import { createReach } from './list-reach'
import { createQuestions, dataOf } from './newest-answer'

type Identified = { id: string | number }

/** The forms in which the backend hands out a page. */
export type PageOf<Raw> =
  Raw[] | { list?: Raw[] | null; records?: Raw[] | null; data?: PageOf<Raw> | null; total?: number | null }

interface PagedListOptions<Raw, Item> {
  /** `ask` hears of pages counted from 1; an endpoint that counts from 0, or wants an offset, gets it worked out there. */
  pageSize?: number
  /** Makes of a page's records what the list shows; it may ask for more about them first. */
  read?: (records: Raw[]) => Item[] | Promise<Item[]>
  /** Asks for more about rows that are worth seeing without it. Answers what to add to them, by their id. */
  complete?: (rows: Item[]) => Promise<(Partial<Item> & Identified)[]>
  /**
   * What decides which records belong to the list: a tab, or typed words, which `useSettled` holds back. When it
   * changes, the list starts over.
   */
  choice?: () => unknown
  /** Shown at once, until the backend answers. */
  copy?: ResponseCache
  /** For a failure that does not explain itself. */
  failed?: string
}

/** The backend takes no larger page. */
const LARGEST_PAGE = 100

function recordsOf<Raw>(page: PageOf<Raw>): Raw[] {
  if (Array.isArray(page)) return page
  return page.list ?? page.records ?? (page.data ? recordsOf(page.data) : [])
}

/** Each row once, where it stands first, in its last version. */
function onceEach<Item extends Identified>(rows: Item[]): Item[] {
  return [...new Map(rows.map((row) => [String(row.id), row])).values()]
}

/** The rows further down than an answer to so many reaches. */
function below<Item extends Identified>(rows: Item[], answered: Item[], asked: number): Item[] {
  if (rows.length <= asked) return []
  const ids = new Set(answered.map(({ id }) => String(id)))
  return rows.slice(rows.findLastIndex(({ id }) => ids.has(String(id))) + 1)
}

/**
 * A list that the backend hands out page by page. Only the newest answer counts: whatever was asked before it, for
 * another tab, another search or another user, changes nothing.
 *
 * Each call answers true when it brought something; none rejects. `<PagedList :list="spaces">` draws the list and
 * keeps it up to date.
 *
 *     const spaces = usePagedList((page) => listSpaces({ ...page, kind: kind.value }), { choice: () => kind.value })
 */
export function usePagedList<Raw, Item extends Identified = Raw & Identified>(
  ask: (page: PageQuery) => Promise<ApiResponse<PageOf<Raw>>>,
  { pageSize = 10, read, complete, choice, copy, failed }: PagedListOptions<Raw, Item> = {},
) {
  /** Each change is a new list. */
  const items = shallowRef<Item[]>([])
  const total = ref(0)
  const hasMore = ref(false)
  /** The list, also an empty one, is what the backend or the phone's copy tells of the present choice. */
  const isKnown = ref(false)
  const running = ref<'' | 'anew' | 'more'>('')
  /** Why the list may be out of date. It stays until the list is not. */
  const trouble = ref('')
  /** What the list belongs to is no longer there, or no longer for this user: then its rows go, too. */
  const isGone = ref(false)
  /** Why the next page did not come. */
  const troubleWithMore = ref('')
  /** What the user has changed since the newest question; its answer may not know of it. Null: taken away. */
  const changed = new Map<string, Partial<Item> | null>()

  const questions = createQuestions({ choice, startOver, forget: clear, failed })
  const mostPages = Math.floor(LARGEST_PAGE / pageSize)
  const reach = createReach(pageSize)

  function show(rows: Item[], ofAll: number) {
    const kept = rows.slice(0, pageSize)
    // As it is each time that a further page comes.
    const isInCopy = isKnown.value && ofAll === total.value && kept.every((row, place) => row === items.value[place])
    items.value = rows
    total.value = ofAll
    isKnown.value = true
    if (!isInCopy) copy?.set({ rows: kept, total: ofAll })
  }

  function reset() {
    questions.drop()
    running.value = trouble.value = troubleWithMore.value = ''
    total.value = 0
    reach.begin(0)
    hasMore.value = isKnown.value = isGone.value = false
  }

  function clear() {
    reset()
    items.value = []
  }

  /** The old rows leave the screen when others can take their place. */
  function startOver() {
    reset()
    void refresh()
  }

  function recall() {
    const known = copy?.get<{ rows?: Item[]; total: number }>()
    if (!known?.rows) return
    items.value = known.rows
    total.value = known.total
    isKnown.value = true
  }

  async function addMore(rows: Item[]) {
    const told = new Map((await complete!(rows)).map((more) => [String(more.id), more]))
    // The user has signed out, or wants another list.
    if (!isKnown.value) return
    show(
      items.value.map((row) => ({ ...row, ...told.get(String(row.id)) })),
      total.value,
    )
  }

  const nextPage = (): PageQuery => ({ pageNo: reach.next(), pageSize })

  async function load(kind: 'anew' | 'more', page: PageQuery): Promise<boolean> {
    running.value = kind
    changed.clear()
    const outcome = await questions.ask(async () => {
      const data = dataOf(await ask(page))
      const records = recordsOf(data)
      return {
        rows: read ? await read(records) : (records as unknown as Item[]),
        isFull: records.length >= page.pageSize,
        total: Array.isArray(data) ? undefined : data.total,
      }
    })
    if (!outcome) return false
    running.value = ''
    const told = kind === 'anew' ? trouble : troubleWithMore
    told.value = outcome.trouble
    isGone.value = outcome.isGone
    const { answer } = outcome
    if (!answer) {
      if (outcome.isGone) {
        if (isKnown.value) copy?.set(null)
        isKnown.value = hasMore.value = false
        total.value = 0
        trouble.value = outcome.trouble
      }
      if (!isKnown.value) items.value = []
      return false
    }

    const wasCut = [...changed.values()].includes(null)
    const fallen = kind === 'more' ? Math.max(0, total.value - (answer.total ?? total.value)) : 0
    if (fallen) {
      total.value -= fallen
      reach.shrinkUnseen(fallen, items.value.length)
    }
    if (kind === 'more' && (wasCut || fallen)) return load('more', nextPage())

    // What was asked for besides stays until it is told anew.
    const known = new Map(complete && items.value.map((row) => [String(row.id), row]))
    const fresh = answer.rows
      .filter(({ id }) => changed.get(String(id)) !== null)
      .map((row) => ({ ...known.get(String(row.id)), ...row, ...changed.get(String(row.id)) }))
    const above = kind === 'more' ? items.value : []
    const staying = kind === 'anew' && isKnown.value ? below(items.value, fresh, page.pageSize) : []
    const rows = onceEach([...above, ...fresh, ...staying])
    show(rows, (answer.total ?? rows.length) - (answer.rows.length - fresh.length))
    if (kind === 'more') reach.advance()
    else reach.begin(page.pageSize + staying.length)
    const isNews = items.value.length > above.length
    if (!isNews && reach.isCatchingUp()) return load('more', nextPage())
    // A page that brings nothing new ends the list, whatever the total says.
    hasMore.value = isNews && (answer.total ? reach.sure(items.value.length) < total.value : answer.isFull)
    if (wasCut) reach.shrink(items.value.length)
    if (complete) void addMore(fresh)
    return true
  }

  /** The first page, or all that the user has scrolled through, in one call. */
  function refresh() {
    if (!isKnown.value) recall()
    const pages = isKnown.value ? Math.ceil(items.value.length / pageSize) : 1
    return load('anew', { pageNo: 1, pageSize: pageSize * Math.min(Math.max(1, pages), mostPages) })
  }

  /** Adds the next page. */
  const loadMore = async () => !running.value && hasMore.value && load('more', nextPage())

  /** Shows what the user has changed and the backend has confirmed. */
  function change(id: Item['id'], changes: Partial<Item>) {
    const key = String(id)
    changed.set(key, { ...changed.get(key), ...changes })
    if (!isKnown.value) return
    const rows = items.value.map((item) => (String(item.id) === key ? { ...item, ...changes } : item))
    show(rows, total.value)
  }

  /** Takes out what is gone. */
  function remove(id: Item['id']) {
    const key = String(id)
    changed.set(key, null)
    const rows = items.value.filter((item) => String(item.id) !== key)
    if (!isKnown.value || rows.length === items.value.length) return
    show(rows, total.value - 1)
    reach.shrink(rows.length)
  }

  return {
    items,
    /** For `LoadedContent`: null until there is something to tell. */
    data: computed(() => (isKnown.value || items.value.length ? items.value : null)),
    total,
    hasMore,
    isKnown,
    trouble,
    isGone,
    troubleWithMore,
    isLoading: computed(() => running.value === 'anew'),
    isLoadingMore: computed(() => running.value === 'more'),
    refresh,
    loadMore,
    change,
    remove,
    clear,
  }
}
export type PagedList<Item extends Identified> = ReturnType<typeof usePagedList<unknown, Item>>
