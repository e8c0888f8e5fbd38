import { computed, onScopeDispose, reactive, ref } from 'vue'
import { useSpaces } from '../../composables/useSpaces'
import { pendingPictures } from '../../data/general/pending-pictures'
import { updateSpaceInLists, createHomeCardCache } from '../../data/spaces/home-cards'
import type { SpaceKind, SpaceRecord } from '../../data/spaces/space'
import { on } from '../../services/events'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'

/** Loads the user's own spaces and those that others have shared with them, and applies the user's changes. */
export function useSpaceList() {
  /** Kind of spaces in the list: 1 is for animals, 2 for plants, 0 for both. */
  const kind = ref<SpaceKind | 0>(0)
  const isOfSelectedKind = ({ type }: SpaceRecord) => !kind.value || type === kind.value
  const getSelectedKind = () => kind.value || undefined
  const list = useSpaces({
    pageSize: 10,
    getKind: getSelectedKind,
    cache: createHomeCardCache(isOfSelectedKind),
  })

  const showRefreshedToast = () => showToast({ title: '刷新成功' })
  const page = usePage()
  /** Loads the list again after another page has changed a space. Shows a toast only if this page is visible. */
  const refreshListAndShowToast = async () =>
    void ((await list.refresh()) && (page?.isShown ?? true) && showRefreshedToast())
  onScopeDispose(on('refreshPetList', refreshListAndShowToast))
  onScopeDispose(on('refreshSpaceList', refreshListAndShowToast))

  /**
   * Changes that the backend has not confirmed yet, by space id. They are shown immediately, and stay visible if the
   * list is loaded again in the meantime.
   */
  const previews = reactive(new Map<number, Partial<SpaceRecord>>())
  const showUnsavedChanges = (spaceId: number, changes: Partial<SpaceRecord>) =>
    void previews.set(spaceId, { ...previews.get(spaceId), ...changes })
  function hideUnsavedChange(spaceId: number, field: keyof SpaceRecord) {
    const { [field]: _, ...others } = previews.get(spaceId) ?? {}
    if (Object.keys(others).length) previews.set(spaceId, others)
    else previews.delete(spaceId)
  }

  return {
    kind,
    list,
    /** The loaded spaces with unconfirmed changes, and with new covers that are still being uploaded. */
    spaces: computed(() =>
      list.items.value.map((space) => {
        const cover = pendingPictures.get(space.id)
        return { ...space, ...previews.get(space.id), ...(cover?.isSending && { spaceImag: cover.path }) }
      }),
    ),
    showRefreshedToast,
    changeSpace: updateSpaceInLists,
    removeSpace: (id: number) => updateSpaceInLists(id, null),
    showUnsavedChanges,
    hideUnsavedChange,
  }
}
export type SpaceList = ReturnType<typeof useSpaceList>
