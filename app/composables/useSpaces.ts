import { onScopeDispose } from 'vue'
import { onSpaceChange } from '../data/home-cards'
import { listSpaces, type SpaceKind, type SpaceRecord } from '../data/space'
import type { StoredCopy } from '../services/stored-copy'
import { usePagedList } from './usePagedList'

interface Options {
  pageSize: number
  copy: StoredCopy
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
  return spaces
}
