import { sendOrShowError } from '../../composables/send-or-show-error'
import { isFavorite, setSpaceFavorite, type SpaceRecord } from '../../data/spaces/space'
import { showToast } from '../../shell/overlays'
import type { SpaceList } from './useSpaceList'

/** The star of a space. */
export function useFavoriteToggle({ changeSpace, previewChanges, endPreview }: SpaceList) {
  /** How many taps on a space's star still wait for their answer, by id. */
  const pendingTaps = new Map<number, number>()

  async function toggleFavorite(space: SpaceRecord) {
    const { id } = space
    const newValue = isFavorite(space) ? 0 : 1
    previewChanges(id, { isFavorite: newValue })
    pendingTaps.set(id, (pendingTaps.get(id) ?? 0) + 1)
    const isSaved = await sendOrShowError(() => setSpaceFavorite(id, !!newValue), { failed: '操作失败' })
    if (isSaved) changeSpace(id, { isFavorite: newValue })
    pendingTaps.set(id, pendingTaps.get(id)! - 1)
    // The last tap decides what is seen and said.
    if (pendingTaps.get(id)) return
    endPreview(id, 'isFavorite')
    if (isSaved) showToast({ title: newValue ? '已收藏' : '已取消收藏', duration: 1500 })
  }

  return { toggleFavorite }
}
