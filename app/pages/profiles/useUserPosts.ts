import { computed, ref } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import type { Id } from '../../data/community/person'
import { listPosts, type PostQuery, type PostRecord } from '../../data/community/post'
import { POST_MODULE, POST_TYPE } from '../../data/general/codes'
import { createKeyedResponseCache } from '../../services/response-cache'
import { toPostTiles, type PostTile } from './post-tile'

type Tab = 'community' | 'forum' | 'qa' | 'collection'
type Filter = 'all' | 'featured' | 'hot'
type QueryFields = Partial<PostQuery>

export const TABS: { key: Tab; label: string; emptyText: string; query: QueryFields }[] = [
  { key: 'community', label: '社区', emptyText: '还没有社区内容', query: { module: POST_MODULE.COMMUNITY } },
  { key: 'forum', label: '论坛', emptyText: '还没有论坛内容', query: { module: POST_MODULE.FORUM } },
  { key: 'qa', label: '问答', emptyText: '还没有问答内容', query: { type: POST_TYPE.QUESTION } },
  { key: 'collection', label: '我的收藏', emptyText: '还没有收藏内容', query: { collected: true } },
]
export const FILTERS: { key: Filter; label: string; query: QueryFields }[] = [
  { key: 'all', label: '全部', query: {} },
  { key: 'featured', label: '精华', query: { recommend: 'desc' } },
  { key: 'hot', label: '热门', query: { sortingFields: [{ field: 'likeCount', order: 'desc' }] } },
]
const getOption = <Option extends { key: string }>(options: Option[], key: string) =>
  options.find((option) => option.key === key)!

/**
 * Loads the posts of a user for the selected tab, or the user's favourite posts. The selected filter also applies to
 * tabs that don't show the filters.
 */
export function useUserPosts(getUserId: () => Id) {
  const activeTab = ref<Tab>('community')
  const filterType = ref<Filter>('all')
  const tab = computed(() => getOption(TABS, activeTab.value))
  /** Builds the key under which the selected list is cached. The list loads again when its key changes. */
  const buildCacheKey = () => [getUserId(), activeTab.value, filterType.value].join(' ')

  const list = usePagedList<PostRecord, PostTile>(
    (page) =>
      listPosts({ ...page, userId: getUserId(), ...tab.value.query, ...getOption(FILTERS, filterType.value).query }),
    {
      pageSize: 20,
      toItems: toPostTiles,
      getFilters: buildCacheKey,
      cache: createKeyedResponseCache('profile_posts', buildCacheKey),
    },
  )
  return { activeTab, filterType, list, emptyText: computed(() => tab.value.emptyText) }
}
