import { onScopeDispose } from 'vue'
import { onSpaceChange } from '../data/spaces/home-cards'
import { isSharedByOtherUser, listSpaces, type SpaceKind, type SpaceRecord } from '../data/spaces/space'
import type { ResponseCache } from '../services/response-cache'
import { usePagedList } from './usePagedList'
import { useIntervalWhileShown } from './useAutoRefresh'

/** Milliseconds between two requests that find out whether other users still share their spaces. */
const SHARE_CHECK_INTERVAL = 10_000

interface SpaceListOptions {
  pageSize: number
  cache: ResponseCache
  /** Returns the kind of spaces to load, or undefined for all. */
  getKind?: () => SpaceKind | undefined
}

/** Loads the user's own and shared spaces. Changes that the user makes on other pages are shown immediately. */
export function useSpaces({ getKind: getKind = () => undefined, ...options }: SpaceListOptions) {
  const spaces = usePagedList<SpaceRecord>((page) => listSpaces({ ...page, catatoryType: getKind() }), {
    ...options,
    getFilters: getKind,
  })
  onScopeDispose(onSpaceChange(({ id, changes }) => (changes ? spaces.change(id, changes) : spaces.remove(id))))
  useIntervalWhileShown(
    SHARE_CHECK_INTERVAL,
    () => void (spaces.items.value.some(isSharedByOtherUser) && spaces.refresh()),
  )
  return spaces
}
