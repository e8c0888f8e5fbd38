import { sendOrShowError } from '../../composables/send-or-show-error'
import { isFavorite, setSpaceFavorite, type SpaceRecord } from '../../data/spaces/space'
import { showToast } from '../../shell/overlays'
import type { SpaceList } from './useSpaceList'

/** The star of a space. */
export function useFavorite({ change, preview, endPreview }: SpaceList) {
  /** How many taps on a space's star still wait for their answer, by id. */
  const open = new Map<number, number>()

  async function toggleFavorite(space: SpaceRecord) {
    const { id } = space
    const mark = isFavorite(space) ? 0 : 1
    preview(id, { isFavorite: mark })
    open.set(id, (open.get(id) ?? 0) + 1)
    const agreed = await sendOrShowError(() => setSpaceFavorite(id, !!mark), { failed: '操作失败' })
    if (agreed) change(id, { isFavorite: mark })
    open.set(id, open.get(id)! - 1)
    // The last tap decides what is seen and said.
    if (open.get(id)) return
    endPreview(id, 'isFavorite')
    if (agreed) showToast({ title: mark ? '已收藏' : '已取消收藏', duration: 1500 })
  }

  return { toggleFavorite }
}
