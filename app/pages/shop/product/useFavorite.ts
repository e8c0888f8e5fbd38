import { onScopeDispose, ref } from 'vue'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import { isFavoriteProduct, addFavoriteProduct, removeFavoriteProduct } from '../../../data/shop/product'
import { hasSucceeded } from '../../../services/reply'
import { isLoggedIn, onSessionBegin, onSessionEnd } from '../../../services/session'
import { showToast } from '../../../shell/overlays'
import type { Buying } from '../useBuying'

/** Loads and changes whether a product is one of the user's favourites. */
export function useFavorite(productId: string, { runIfSignedIn }: Buying) {
  /** Undefined until the state is loaded or the user changes it. */
  const isFavorite = ref<boolean>()

  async function checkFavoriteStatus() {
    if (!productId || !isLoggedIn()) return
    const reply = await isFavoriteProduct(productId).catch(() => null)
    // If the user has changed the state in the meantime, their choice stays.
    isFavorite.value ??= hasSucceeded(reply) && reply.data === true
  }
  void checkFavoriteStatus()
  onScopeDispose(onSessionBegin(checkFavoriteStatus))
  onScopeDispose(onSessionEnd(() => (isFavorite.value = undefined)))

  const sendFavoriteRequest = (request: typeof addFavoriteProduct, errorText: string) =>
    sendOrShowError(() => request(Number(productId)), { loading: '处理中...', failed: errorText })
  const addToFavorite = () => sendFavoriteRequest(addFavoriteProduct, '收藏失败，请稍后重试')
  const removeFromFavorite = () => sendFavoriteRequest(removeFavoriteProduct, '取消收藏失败，请稍后重试')

  async function sendFavoriteChange() {
    const shouldBeFavorite = !isFavorite.value
    if (!(await (shouldBeFavorite ? addToFavorite() : removeFromFavorite()))) return
    isFavorite.value = shouldBeFavorite
    showToast({ title: shouldBeFavorite ? '收藏成功' : '已取消收藏', icon: 'success' })
  }
  async function toggleFavorite() {
    if (!productId) return showToast({ title: '商品信息错误' })
    await runIfSignedIn('favorite', sendFavoriteChange)
  }
  return { isFavorite, toggleFavorite }
}
