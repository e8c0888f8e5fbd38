import { sendOrShowError } from '../../composables/send-or-show-error'
import { isFavorite, setSpaceFavorite, type SpaceRecord } from '../../data/spaces/space'
import { showToast } from '../../shell/overlays'
import type { SpaceList } from './useSpaceList'

/** Adds a space to the favourites or removes it from them. */
export function useFavoriteToggle({ changeSpace, showUnsavedChanges, hideUnsavedChange }: SpaceList) {
  /** Number of requests without a reply, by space id. There can be several if the user taps quickly. */
  const pendingTaps = new Map<number, number>()

  async function toggleFavorite(space: SpaceRecord) {
    const { id } = space
    const newValue = isFavorite(space) ? 0 : 1
    showUnsavedChanges(id, { isFavorite: newValue })
    pendingTaps.set(id, (pendingTaps.get(id) ?? 0) + 1)
    const isSaved = await sendOrShowError(() => setSpaceFavorite(id, !!newValue), { failed: '操作失败' })
    if (isSaved) changeSpace(id, { isFavorite: newValue })
    pendingTaps.set(id, pendingTaps.get(id)! - 1)
    // After several taps, only the last reply changes the star and shows a toast.
    if (pendingTaps.get(id)) return
    hideUnsavedChange(id, 'isFavorite')
    if (isSaved) showToast({ title: newValue ? '已收藏' : '已取消收藏', duration: 1500 })
  }

  return { toggleFavorite }
}
