import { onScopeDispose, ref } from 'vue'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import { isFavoriteProduct, addFavoriteProduct, removeFavoriteProduct } from '../../../data/shop/product'
import { hasSucceeded } from '../../../services/reply'
import { isLoggedIn, onSessionBegin, onSessionEnd } from '../../../services/session'
import { showToast } from '../../../shell/overlays'
import type { Buying } from '../useBuying'

/** Whether the user wants to find this product again. */
export function useFavorite(productId: string, { run }: Buying) {
  /** Undefined until the backend or the user has said it. */
  const isFavorite = ref<boolean>()

  async function checkFavoriteStatus() {
    if (!productId || !isLoggedIn()) return
    const reply = await isFavoriteProduct(productId).catch(() => null)
    // The user may have decided while this answer was on its way.
    isFavorite.value ??= hasSucceeded(reply) && reply.data === true
  }
  void checkFavoriteStatus()
  onScopeDispose(onSessionBegin(checkFavoriteStatus))
  onScopeDispose(onSessionEnd(() => (isFavorite.value = undefined)))

  const addToFavorite = () =>
    sendOrShowError(() => addFavoriteProduct(Number(productId)), {
      loading: '处理中...',
      failed: '收藏失败，请稍后重试',
    })
  const removeFromFavorite = () =>
    sendOrShowError(() => removeFavoriteProduct(Number(productId)), {
      loading: '处理中...',
      failed: '取消收藏失败，请稍后重试',
    })

  async function toggleFavorite() {
    if (!productId) return showToast({ title: '商品信息错误' })
    await run('favorite', async () => {
      const wanted = !isFavorite.value
      if (!(await (wanted ? addToFavorite() : removeFromFavorite()))) return
      isFavorite.value = wanted
      showToast({ title: wanted ? '收藏成功' : '已取消收藏', icon: 'success' })
    })
  }
  return { isFavorite, toggleFavorite }
}
