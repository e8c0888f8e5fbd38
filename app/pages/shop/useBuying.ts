import { attempt } from '../../composables/attempt'
import { useDeeds } from '../../composables/useDeeds'
import { addToCart } from '../../data/shop/cart'
import type { SkuRecord } from '../../data/shop/product'
import { isLoggedIn } from '../../services/session'
import { showToast } from '../../shell/overlays'
import { navigateTo } from '../../shell/page-stack'
import { useCartCount } from './useCartCount'

/** What the shop's pages do for a signed-in user. A guest is told, signs in and comes back to the page as it was. */
export function useBuying() {
  const deeds = useDeeds()
  const { count: cartCount, raise } = useCartCount()

  function run(name: string, deed: () => Promise<unknown>): Promise<void> {
    if (!isLoggedIn()) showToast({ title: '请先登录', duration: 2000 })
    return deeds.run(name, deed)
  }

  /** True when the backend has put it into the cart. */
  async function putIntoCart({ id }: SkuRecord, quantity: number, told = '已添加到购物车'): Promise<boolean> {
    const isIn = await attempt(() => addToCart(id, quantity), { loading: '添加中...', failed: '添加失败，请稍后重试' })
    if (!isIn) return false
    raise()
    showToast({ title: told, icon: 'success', duration: 2000 })
    return true
  }

  const goToCart = () =>
    run('cart', () => navigateTo('/pagesH/cart/cart').catch(() => showToast({ title: '打开购物车失败' })))

  return { run, putIntoCart, goToCart, cartCount }
}
export type Buying = ReturnType<typeof useBuying>
