import { ref } from 'vue'
import { onShow } from '../../shell/page'
import { storage } from '../../shell/storage'

const KEY = 'cartCount'

/** How many pieces lie in the user's cart, as far as this phone knows. */
const read = (): number => parseInt(String(storage.get(KEY) ?? 0), 10) || 0

export const keepCartCount = (count: number): boolean => storage.trySet(KEY, count)

/** The number on a page's way to the cart. */
export function useCartCount() {
  const count = ref(read())
  onShow(() => void (count.value = read()))

  /** Something was put in. It counts as one, whatever its quantity; the cart page puts the number right. */
  function raise() {
    count.value = read() + 1
    keepCartCount(count.value)
  }
  return { count, raise }
}
