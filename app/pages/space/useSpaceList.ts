import { computed, onScopeDispose, reactive, ref } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import { changeHomeCard } from '../../data/home-cards'
import { listSpaces, type SpaceKind, type SpaceRecord } from '../../data/space'
import { SIGN_IN_PAGE } from '../../routes'
import { messageOf } from '../../services/reply'
import { isLoggedIn } from '../../services/session'
import { on } from '../../shell/events'
import { showToast } from '../../shell/feedback'
import { isConnected, onNetworkChange } from '../../shell/network'
import { onLoad, onShow } from '../../shell/page'
import { reLaunch } from '../../shell/page-stack'

const SHORTEST_OPENING = 500
const UNTIL_SIGN_IN = 2000

/** The user's spaces, own and shared: how they come, and what is on the screen until they do. */
export function useSpaceList() {
  /** 0: all kinds. */
  const kind = ref<SpaceKind | 0>(0)
  const list = usePagedList((page) => listSpaces({ ...page, catatoryType: kind.value || undefined }))

  const isOpening = ref(true)
  const isRefreshing = ref(false)
  const loadingText = ref('')
  const isOffline = ref(false)

  /** True when new spaces are there. The user hears of a failure here. */
  async function load(text: string, how = list.reload): Promise<boolean> {
    isOffline.value = !isConnected()
    if (isOffline.value) return false
    loadingText.value = text
    try {
      return await how()
    } catch (failure) {
      showToast({ title: messageOf(failure, '加载失败') })
      return false
    }
  }

  /** Pulled down by the user, or asked for by a page that has changed something. */
  async function refresh() {
    isRefreshing.value = true
    if (await load('刷新中...')) showToast({ title: '刷新成功' })
    isRefreshing.value = false
  }

  async function loadMorePets() {
    try {
      if ((await list.loadMore()) && !list.hasMore.value) showToast({ title: '已加载全部' })
    } catch {
      showToast({ title: '加载失败' })
    }
  }

  function chooseKind(chosen: SpaceKind | 0) {
    if (chosen === kind.value) return
    list.clear()
    kind.value = chosen
    void load('加载中...')
  }

  function retry() {
    if (isConnected()) void load('加载中...')
    else showToast({ title: '当前网络不可用，请检查网络设置' })
  }

  // ---- Life -------------------------------------------------------------------------------------------------------

  onLoad(async () => {
    if (!isLoggedIn()) {
      showToast({ title: '请先登录', duration: UNTIL_SIGN_IN })
      const leaving = setTimeout(() => void reLaunch(SIGN_IN_PAGE), UNTIL_SIGN_IN)
      stops.push(() => clearTimeout(leaving))
      return
    }
    await Promise.all([load('初始化中...'), new Promise((done) => setTimeout(done, SHORTEST_OPENING))])
    isOpening.value = false
  })
  onShow(() => {
    // What runs already brings the newest.
    if (!isOpening.value && !isRefreshing.value) void load('刷新中...', list.refresh)
  })
  const stops = [
    on('refreshPetList', refresh),
    on('refreshSpaceList', refresh),
    on('updateSpaceFavorite', (mark) => change(mark.spaceId, { isFavorite: mark.isFavorite })),
    onNetworkChange((network) => {
      if (network.isConnected && isOffline.value) retry()
    }),
  ]
  onScopeDispose(() => stops.forEach((stop) => stop()))

  // ---- Changes ----------------------------------------------------------------------------------------------------

  const find = (id: number | string) => list.items.value.find((space) => String(space.id) === String(id))
  function change(id: number | string, changes: Partial<SpaceRecord>) {
    Object.assign(find(id) ?? {}, changes)
    changeHomeCard(id, changes)
  }

  function remove(id: number) {
    list.items.value = list.items.value.filter((space) => space.id !== id)
    list.total.value--
    changeHomeCard(id, null)
  }

  /** What the user has just changed and the backend has not confirmed: it shows at once, also on a list that came anew. */
  const previews = reactive(new Map<number, Partial<SpaceRecord>>())
  const preview = (id: number, changes: Partial<SpaceRecord>) =>
    void previews.set(id, { ...previews.get(id), ...changes })
  function endPreview(id: number, field: keyof SpaceRecord) {
    const { [field]: _, ...others } = previews.get(id) ?? {}
    if (Object.keys(others).length) previews.set(id, others)
    else previews.delete(id)
  }

  return {
    kind,
    /** As they came; a new list each time. */
    records: list.items,
    /** As they are shown. */
    spaces: computed(() =>
      list.items.value.map((space) => (previews.has(space.id) ? { ...space, ...previews.get(space.id) } : space)),
    ),
    total: list.total,
    hasMore: list.hasMore,
    isLoading: list.isLoading,
    isLoadingMore: list.isLoadingMore,
    isOpening,
    isRefreshing,
    loadingText,
    hasLoaded: list.hasLoaded,
    isOffline,
    refresh,
    refreshQuietly: () => load('刷新中...', list.refresh),
    loadMorePets,
    chooseKind,
    retry,
    change,
    remove,
    preview,
    endPreview,
  }
}
export type SpaceList = ReturnType<typeof useSpaceList>
