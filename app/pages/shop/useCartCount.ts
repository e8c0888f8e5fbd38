import { onScopeDispose, ref } from 'vue'
import { getCartWithoutErrorToasts } from '../../data/shop/cart'
import { hasSucceeded } from '../../services/reply'
import { isLoggedIn, onSessionBegin } from '../../services/session'
import { onShow } from '../../shell/page'
import { storage } from '../../shell/storage'

const KEY = 'cartCount'

/** Returns the number of pieces in the user's cart, as last stored on this phone. */
const readCartCount = (): number => parseInt(String(storage.get(KEY) ?? 0), 10) || 0

export const saveCartCount = (count: number): boolean => storage.trySet(KEY, count)

/** Provides the number that pages show on the button to the cart. */
export function useCartCount() {
  const cartCount = ref(readCartCount())
  const showStoredCartCount = () => void (cartCount.value = readCartCount())
  onShow(showStoredCartCount)

  /**
   * Adds 1 to the stored number of pieces, even if the user has added several pieces to the cart. The cart page later
   * stores the exact number.
   */
  function incrementCartCount() {
    saveCartCount(readCartCount() + 1)
    showStoredCartCount()
  }

  /** Requests the cart and counts its pieces. Resolves to false only if the cart is empty. */
  async function refreshCartCount(): Promise<boolean> {
    const reply = await getCartWithoutErrorToasts().catch(() => null)
    if (!hasSucceeded(reply)) return true
    const { validList = [], invalidList = [] } = reply.data ?? {}
    saveCartCount(validList.reduce((sum, row) => sum + (row.count || 1), 0))
    showStoredCartCount()
    return validList.length + invalidList.length > 0
  }
  // No number is stored until the cart has been loaded after the sign-in.
  if (isLoggedIn() && storage.get(KEY) === undefined) void refreshCartCount()
  onScopeDispose(onSessionBegin(refreshCartCount))

  return { cartCount, incrementCartCount, refreshCartCount }
}
