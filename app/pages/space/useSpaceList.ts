import { computed, onScopeDispose, reactive, ref } from 'vue'
import { useSpaces } from '../../composables/useSpaces'
import { pendingPictures } from '../../data/general/pending-pictures'
import { changeHomeCard, createHomeCardCache } from '../../data/spaces/home-cards'
import type { SpaceKind, SpaceRecord } from '../../data/spaces/space'
import { on } from '../../services/events'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'

/** The user's spaces, own and shared, and what becomes of them here. */
export function useSpaceList() {
  /** 0: all kinds. */
  const kind = ref<SpaceKind | 0>(0)
  const isOfKind = ({ type }: SpaceRecord) => !kind.value || type === kind.value
  const list = useSpaces({ pageSize: 10, kind: () => kind.value || undefined, cache: createHomeCardCache(isOfKind) })

  const showRefreshedToast = () => showToast({ title: '刷新成功' })
  const page = usePage()
  /** Nobody is told who is still busy on the page that caused it. */
  const refresh = async () => void ((await list.refresh()) && (page?.isShown ?? true) && showRefreshedToast())
  onScopeDispose(on('refreshPetList', refresh))
  onScopeDispose(on('refreshSpaceList', refresh))

  /**
   * What the user has just changed and the backend has not confirmed: it shows at once, also on a list that came anew.
   */
  const previews = reactive(new Map<number, Partial<SpaceRecord>>())
  const previewChanges = (id: number, changes: Partial<SpaceRecord>) =>
    void previews.set(id, { ...previews.get(id), ...changes })
  function endPreview(id: number, field: keyof SpaceRecord) {
    const { [field]: _, ...others } = previews.get(id) ?? {}
    if (Object.keys(others).length) previews.set(id, others)
    else previews.delete(id)
  }

  return {
    kind,
    list,
    /** As they are shown. */
    spaces: computed(() =>
      list.items.value.map((space) => {
        const cover = pendingPictures.get(space.id)
        return { ...space, ...previews.get(space.id), ...(cover?.isSending && { spaceImag: cover.path }) }
      }),
    ),
    showRefreshedToast,
    changeSpace: changeHomeCard,
    removeSpace: (id: number) => changeHomeCard(id, null),
    previewChanges,
    endPreview,
  }
}
export type SpaceList = ReturnType<typeof useSpaceList>
