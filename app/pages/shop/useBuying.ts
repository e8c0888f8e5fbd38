import { getDataOrShowError, sendOrShowError } from '../../composables/send-or-show-error'
import { useOperationsThatNeedSignIn } from '../../composables/useOperationsThatNeedSignIn'
import { addToCart as requestAddToCart } from '../../data/shop/cart'
import { getProduct, formatVariantName, type SkuRecord, type SpuRecord } from '../../data/shop/product'
import { goToPage } from '../../services/go-to-page'
import { isLoggedIn } from '../../services/session'
import { showToast } from '../../shell/overlays'
import { useCartCount } from './useCartCount'

const ADD_TEXTS = { loading: '添加中...', failed: '添加失败，请稍后重试' }

/** Provides what the pages of the shop need for buying. */
export function useBuying() {
  const operations = useOperationsThatNeedSignIn()
  const { cartCount, incrementCartCount, refreshCartCount } = useCartCount()

  /**
   * Runs an operation that needs a signed-in user. A guest sees a toast, signs in and then returns to the page. Two
   * operations with the same name can't run at once.
   */
  function runIfSignedIn(operationName: string, operation: () => Promise<unknown>): Promise<void> {
    if (!isLoggedIn()) showToast({ title: '请先登录', duration: 2000 })
    return operations.run(operationName, operation)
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
   * Adds the first variant of a product that is in stock, and shows its name in a toast. Loads the product first,
   * because lists of products don't contain the variants.
   */
  async function addFirstVariantToCart(productId: number) {
    const product = await getDataOrShowError(() => getProduct(productId), ADD_TEXTS)
    if (!product) return
    const sku = product.skus?.find(({ stock }) => stock !== 0)
    if (!sku) return showToast({ title: '已售罄' })
    const variant = formatVariantName(sku)
    await addVariantToCart(sku, 1, variant && `已添加到购物车：${variant}`)
  }
  const addToCart = ({ id }: SpuRecord) => runIfSignedIn(`add ${id}`, () => addFirstVariantToCart(id))

  const goToCart = () => runIfSignedIn('cart', () => goToPage('/pagesH/cart/cart', {}, '打开购物车失败'))

  return { runIfSignedIn, addVariantToCart, addToCart, goToCart, cartCount, refreshCartCount }
}
export type Buying = ReturnType<typeof useBuying>
