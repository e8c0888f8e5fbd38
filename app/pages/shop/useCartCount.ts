import { onScopeDispose, ref } from 'vue'
import { getCartWithoutErrorToasts } from '../../data/shop/cart'
import { hasSucceeded } from '../../services/reply'
import { isLoggedIn, onSessionBegin } from '../../services/session'
import { onShow } from '../../shell/page'
import { storage } from '../../shell/storage'

const KEY = 'cartCount'

/** How many pieces lie in the user's cart, as far as this phone knows. */
const read = (): number => parseInt(String(storage.get(KEY) ?? 0), 10) || 0

export const keepCartCount = (count: number): boolean => storage.trySet(KEY, count)

/** The number on a page's way to the cart. */
export function useCartCount() {
  const count = ref(read())
  const update = () => void (count.value = read())
  onShow(update)

  /** Something was put in. It counts as one, whatever its quantity; the cart page puts the number right. */
  function raise() {
    keepCartCount(read() + 1)
    update()
  }

  /** Asks the backend. False when the cart is known to be empty. */
  async function recount(): Promise<boolean> {
    const reply = await getCartWithoutErrorToasts().catch(() => null)
    if (!hasSucceeded(reply)) return true
    const { validList = [], invalidList = [] } = reply.data ?? {}
    keepCartCount(validList.reduce((sum, row) => sum + (row.count || 1), 0))
    update()
    return validList.length + invalidList.length > 0
  }
  // A phone that is new to this user has no number yet.
  if (isLoggedIn() && storage.get(KEY) === undefined) void recount()
  onScopeDispose(onSessionBegin(recount))

  return { count, raise, recount }
}
