import { getDataOrShowError, sendOrShowError } from '../../composables/send-or-show-error'
import { useSignedInOperations } from '../../composables/useSignedInOperations'
import { addToCart as requestAddToCart } from '../../data/shop/cart'
import { getProduct, formatVariantName, type SkuRecord, type SpuRecord } from '../../data/shop/product'
import { goToPage } from '../../services/go-to-page'
import { isLoggedIn } from '../../services/session'
import { showToast } from '../../shell/overlays'
import { useCartCount } from './useCartCount'

const ADD_TEXTS = { loading: '添加中...', failed: '添加失败，请稍后重试' }

/**
 * Provides what the pages of the shop need for buying. `runSignedIn` runs an operation for a signed-in user. A guest
 * sees a toast, signs in and then returns to the page.
 */
export function useBuying() {
  const operations = useSignedInOperations()
  const { cartCount, incrementCartCount, refreshCartCount } = useCartCount()

  function runSignedIn(name: string, operation: () => Promise<unknown>): Promise<void> {
    if (!isLoggedIn()) showToast({ title: '请先登录', duration: 2000 })
    return operations.run(name, operation)
  }

  /** Adds a variant of a product to the cart. Resolves to true if that has succeeded. */
  async function addVariantToCart({ id }: SkuRecord, quantity: number, successText = ''): Promise<boolean> {
    const isAdded = await sendOrShowError(() => requestAddToCart(id, quantity), ADD_TEXTS)
    if (!isAdded) return false
    incrementCartCount()
    showToast({ title: successText || '已添加到购物车', icon: 'success', duration: 2000 })
    return true
  }

  /**
   * Adds a product from a list to the cart. The list doesn't contain the variants of a product, so they are requested
   * first. The first variant in stock is added, and a toast says which one it is.
   */
  const addToCart = ({ id }: SpuRecord) =>
    runSignedIn(`add ${id}`, async () => {
      const product = await getDataOrShowError(() => getProduct(id), ADD_TEXTS)
      if (!product) return
      const sku = product.skus?.find(({ stock }) => stock !== 0)
      if (!sku) return showToast({ title: '已售罄' })
      const variant = formatVariantName(sku)
      await addVariantToCart(sku, 1, variant && `已添加到购物车：${variant}`)
    })

  const goToCart = () => runSignedIn('cart', () => goToPage('/pagesH/cart/cart', {}, '打开购物车失败'))

  return { runSignedIn, addVariantToCart, addToCart, goToCart, cartCount, refreshCartCount }
}
export type Buying = ReturnType<typeof useBuying>
