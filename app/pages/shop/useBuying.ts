import { getDataOrShowError, sendOrShowError } from '../../composables/send-or-show-error'
import { useOperations } from '../../composables/useOperations'
import { addToCart as sendToCart } from '../../data/shop/cart'
import { getProduct, formatVariantName, type SkuRecord, type SpuRecord } from '../../data/shop/product'
import { goToPage } from '../../services/go-to-page'
import { isLoggedIn } from '../../services/session'
import { showToast } from '../../shell/overlays'
import { useCartCount } from './useCartCount'

const ADDING = { loading: '添加中...', failed: '添加失败，请稍后重试' }

/** What the shop's pages do for a signed-in user. A guest is told, signs in and comes back to the page as it was. */
export function useBuying() {
  const deeds = useOperations()
  const { count: cartCount, raise, recount } = useCartCount()

  function run(name: string, deed: () => Promise<unknown>): Promise<void> {
    if (!isLoggedIn()) showToast({ title: '请先登录', duration: 2000 })
    return deeds.run(name, deed)
  }

  /** True when the backend has put it into the cart. */
  async function putIntoCart({ id }: SkuRecord, quantity: number, told = ''): Promise<boolean> {
    const isIn = await sendOrShowError(() => sendToCart(id, quantity), ADDING)
    if (!isIn) return false
    raise()
    showToast({ title: told || '已添加到购物车', icon: 'success', duration: 2000 })
    return true
  }

  /** From a list, which knows no variants: puts in the first that can be had and says which that was. */
  const addToCart = ({ id }: SpuRecord) =>
    run(`add ${id}`, async () => {
      const product = await getDataOrShowError(() => getProduct(id), ADDING)
      if (!product) return
      const sku = product.skus?.find(({ stock }) => stock !== 0)
      if (!sku) return showToast({ title: '已售罄' })
      const variant = formatVariantName(sku)
      await putIntoCart(sku, 1, variant && `已添加到购物车：${variant}`)
    })

  const goToCart = () => run('cart', () => goToPage('/pagesH/cart/cart', {}, '打开购物车失败'))

  return { run, putIntoCart, addToCart, goToCart, cartCount, recount }
}
export type Buying = ReturnType<typeof useBuying>
