import { onScopeDispose } from 'vue'
import { onSpaceChange } from '../data/spaces/home-cards'
import { isInvited, listSpaces, type SpaceKind, type SpaceRecord } from '../data/spaces/space'
import type { ResponseCache } from '../services/response-cache'
import { usePagedList } from './usePagedList'
import { useWhileShown } from './useUpkeep'

/** Milliseconds until a space is gone that its owner no longer shares. */
const UNTIL_NEXT_LOOK = 10_000

interface Options {
  pageSize: number
  copy: ResponseCache
  /** None: all kinds. */
  kind?: () => SpaceKind | undefined
}

/** The spaces that the user can see. What the user changes on any page shows here at once. */
export function useSpaces({ kind = () => undefined, ...options }: Options) {
  const spaces = usePagedList<SpaceRecord>((page) => listSpaces({ ...page, catatoryType: kind() }), {
    ...options,
    choice: kind,
  })
  onScopeDispose(onSpaceChange(({ id, changes }) => (changes ? spaces.change(id, changes) : spaces.remove(id))))
  useWhileShown(UNTIL_NEXT_LOOK, () => void (spaces.items.value.some(isInvited) && spaces.refresh()))
  return spaces
}
