import { computed, reactive, watch } from 'vue'
import { sendAndGetError } from '../../../composables/send-or-show-error'
import { useRecord } from '../../../composables/useRecord'
import {
  changeCartCount,
  cartCache,
  getCart,
  removeFromCart,
  setCartRowsSelected,
  type CartRecord,
} from '../../../data/shop/cart'
import { formatVariantProperties } from '../../../data/shop/product'
import { $staticUrl } from '../../../services/environment'
import { hasSucceeded, type ApiResponse } from '../../../services/reply'
import { showToast } from '../../../shell/overlays'
import { storage } from '../../../shell/storage'
import { saveCartCount } from '../useCartCount'

/** A row of the cart in the form that the page shows. */
export interface CartItem {
  id: string
  cartId: number
  spuId?: number
  skuId?: number
  name: string
  image: string
  /** The price of one piece, in fen. */
  price: number
  quantity: number
  selected: boolean
  /** The variant, such as "净含量: 500g · 颗粒: 小粒". */
  specification: string
  stock: number
  /** Whether the product is sold out or no longer offered. */
  isInvalid: boolean
}

function transformCartItem({ id, count, selected, spu, sku }: CartRecord, isInvalid: boolean): CartItem {
  return {
    id: `cart_${id}`,
    cartId: id,
    spuId: spu?.id,
    skuId: sku?.id,
    name: spu?.name || '未知商品',
    image: $staticUrl(sku?.picUrl) || $staticUrl(spu?.picUrl) || '/static/shebei/msp.png',
    price: sku?.price ?? 0,
    quantity: count || 1,
    selected: !isInvalid && selected !== false,
    specification: formatVariantProperties(sku?.properties, ' · ') || `SKU ID: ${sku?.id}`,
    stock: sku?.stock ?? 0,
    isInvalid,
  }
}

/** Maximum time in milliseconds for saving the cart before the order page opens. */
const SYNC_TIMEOUT_MS = 6000

/**
 * Loads and changes the user's cart. The page shows each change immediately, and the backend receives the changes one
 * after the other. `cartItems` is the cart from the backend, together with the changes that aren't saved yet.
 */
export function useCart() {
  /**
   * How many pieces the user has added or removed, by the id of the row. Only contains what the backend hasn't saved
   * yet.
   */
  const quantityChanges = reactive(new Map<number, number>())
  /** Which rows the user has selected or deselected. Only contains what the backend hasn't saved yet. */
  const selectionChanges = reactive(new Map<number, boolean>())

  const cart = useRecord(
    async () => {
      // Wait until all changes are saved. Otherwise the reply could contain the old values and replace the new ones.
      await runningChanges
      return getCart()
    },
    { cache: cartCache },
  )

  const getShownQuantity = ({ id, count }: CartRecord) => Math.max(1, (count || 1) + (quantityChanges.get(id) ?? 0))
  const cartItems = computed(() =>
    (cart.data.value?.validList ?? []).map((row) => {
      const selected = selectionChanges.get(row.id) ?? row.selected
      return transformCartItem({ ...row, count: getShownQuantity(row), selected }, false)
    }),
  )
  const invalidItems = computed(() => (cart.data.value?.invalidList ?? []).map((row) => transformCartItem(row, true)))

  const setQuantityChange = (id: number, difference: number) =>
    difference ? quantityChanges.set(id, difference) : quantityChanges.delete(id)
  function changeQuantity(id: number, difference: 1 | -1) {
    const { quantity = 1, stock = 0 } = cartItems.value.find(({ cartId }) => cartId === id) ?? {}
    // If the quantity is higher than the stock, one tap reduces it to the stock.
    const actualDifference = difference < 0 && stock && quantity > stock ? stock - quantity : difference
    if (quantity + actualDifference > 0) setQuantityChange(id, (quantityChanges.get(id) ?? 0) + actualDifference)
  }
  const setRowsSelected = (ids: number[], selected: boolean) => ids.forEach((id) => selectionChanges.set(id, selected))

  /** Changes rows of the loaded cart, without sending anything to the backend. */
  const changeLoadedCartRows = (ids: number[], changes: Partial<CartRecord>) =>
    cart.change(({ validList = [] }) => ({
      validList: validList.map((row) => (ids.includes(row.id) ? { ...row, ...changes } : row)),
    }))
  async function removeRows(ids: number[]): Promise<ApiResponse> {
    // Wait for changes of the quantity, because the backend refuses them once the row is deleted.
    await runningChanges
    const reply = await removeFromCart(ids)
    const shouldKeepRow = ({ id }: CartRecord) => !ids.includes(id)
    if (hasSucceeded(reply))
      cart.change(({ validList = [], invalidList = [] }) => ({
        validList: validList.filter(shouldKeepRow),
        invalidList: invalidList.filter(shouldKeepRow),
      }))
    return reply
  }

  /** Sends a request and returns the reply. If that fails, shows the error in a toast and returns null. */
  async function getReplyOrShowError<Data>(sendRequest: () => Promise<ApiResponse<Data>>) {
    let reply = null as ApiResponse<Data> | null
    const errorMessage = await sendAndGetError(async () => (reply = await sendRequest()), {
      failed: '修改失败，请稍后重试',
    })
    if (errorMessage !== null) showToast({ title: errorMessage })
    return errorMessage === null ? reply : null
  }
  /**
   * Sends the ids of the rows that were selected, or of those that were deselected. If that fails, the page shows the
   * old selection again. Rows that the user has changed in the meantime stay in `selectionChanges`.
   */
  async function sendSelectionChanges(selected: boolean): Promise<boolean> {
    const ids = [...selectionChanges.keys()].filter((id) => selectionChanges.get(id) === selected)
    const reply = await getReplyOrShowError(() => setCartRowsSelected(ids, selected))
    if (reply) changeLoadedCartRows(ids, { selected })
    for (const id of ids) if (selectionChanges.get(id) === selected) selectionChanges.delete(id)
    return !!reply
  }
  async function sendQuantityChange(id: number, difference: number): Promise<boolean> {
    const reply = await getReplyOrShowError(() => changeCartCount(id, difference))
    if (reply) changeLoadedCartRows([id], { count: reply.data })
    // Forget the change even after a network error, because the backend may have saved it. If it were sent again, it
    // would be applied twice.
    setQuantityChange(id, (quantityChanges.get(id) ?? 0) - difference)
    return !!reply
  }

  let runningChanges: Promise<boolean> | undefined
  /**
   * Sends all changes, including those that the user makes in the meantime. Resolves to false if one of them has
   * failed.
   */
  async function sendAllChanges(): Promise<boolean> {
    let areAllSaved = true
    while (selectionChanges.size || quantityChanges.size) {
      const [selected] = selectionChanges.values()
      const [[id, difference] = []] = quantityChanges
      const isSaved =
        selected === undefined ? await sendQuantityChange(id!, difference!) : await sendSelectionChanges(selected)
      areAllSaved &&= isSaved
    }
    // Another phone may have changed the cart.
    if (!areAllSaved) void cart.refresh()
    return areAllSaved
  }
  watch(
    [quantityChanges, selectionChanges],
    () => void (runningChanges ??= sendAllChanges().finally(() => (runningChanges = undefined))),
  )

  /**
   * Waits until all changes are saved and the page shows the current cart from the backend. If that fails, shows the
   * reason in a toast and resolves to false.
   */
  async function waitForCartSync(): Promise<boolean> {
    if ((await runningChanges) === false) return false
    const { isFromCache, isLoading, errorMessage, refresh } = cart
    if (!isFromCache.value && !isLoading.value && !errorMessage.value) return true
    if (await refresh()) return true
    showToast({ title: errorMessage.value })
    return false
  }
  /** Like `waitForCartSync()`, but gives up after a few seconds, with a toast. */
  async function syncCart(): Promise<boolean> {
    const isSynced = await Promise.race([
      waitForCartSync(),
      new Promise<void>((resolve) => setTimeout(resolve, SYNC_TIMEOUT_MS)),
    ])
    if (isSynced === undefined) showToast({ title: '网络不太好，购物车还没有更新，请稍后再试' })
    return !!isSynced
  }

  function storeCartOnPhone(items: CartItem[]) {
    if (!cart.isKnown.value) return
    saveCartCount(items.reduce((sum, { quantity }) => sum + quantity, 0))
    storage.trySet('cartItems', items)
  }
  watch(cartItems, storeCartOnPhone)
  return { cart, cartItems, invalidItems, changeQuantity, setRowsSelected, removeRows, syncCart }
}
