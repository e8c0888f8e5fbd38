import { attempt } from '../../composables/attempt'
import { isFavorite, markFavorite, type SpaceRecord } from '../../data/space'
import { showToast } from '../../shell/feedback'
import type { SpaceList } from './useSpaceList'

/** The star of a space. */
export function useFavorite({ change, preview, endPreview }: SpaceList) {
  /** What the user wants last, by id, for as long as calls run. */
  const wanted = new Map<number, 0 | 1>()

  async function toggleFavorite(space: SpaceRecord) {
    const { id } = space
    const isRunning = wanted.has(id)
    const mark = isFavorite(space) ? 0 : 1
    wanted.set(id, mark)
    preview(id, { isFavorite: mark })
    // Further taps are sent after this call, so that they cannot overtake it.
    if (isRunning) return

    let known: 0 | 1 = mark ? 0 : 1
    let agreed = true
    while (agreed && wanted.get(id) !== known) {
      const next = wanted.get(id)!
      agreed = await attempt(() => markFavorite(id, next === 1), { failed: '操作失败' })
      if (agreed) known = next
    }
    wanted.delete(id)
    change(id, { isFavorite: known })
    endPreview(id, 'isFavorite')
    if (agreed) showToast({ title: known ? '已收藏' : '已取消收藏', duration: 1500 })
  }

  return { toggleFavorite }
}
