import { computed, reactive, watch } from 'vue'
import { sendAndGetError } from '../../../composables/send-or-show-error'
import { useRecord } from '../../../composables/useRecord'
import {
  changeCartCount,
  cartCache,
  getCart,
  removeFromCart,
  selectInCart,
  type CartRecord,
} from '../../../data/shop/cart'
import { formatVariantProperties } from '../../../data/shop/product'
import { $staticUrl } from '../../../services/environment'
import { hasSucceeded, type ApiResponse } from '../../../services/reply'
import { showToast } from '../../../shell/overlays'
import { storage } from '../../../shell/storage'
import { keepCartCount } from '../useCartCount'

/** One row of the cart as it is shown. */
export interface CartItem {
  id: string
  cartId: number
  spuId?: number
  skuId?: number
  name: string
  image: string
  /** Fen. */
  price: number
  quantity: number
  selected: boolean
  /** "净含量: 500g · 颗粒: 小粒" */
  specification: string
  stock: number
  /** Off sale or sold out. */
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

/** ms that somebody who wants to order waits for the backend. */
const PATIENCE = 6000

/**
 * The user's cart. Steps and ticks show at once, over whatever the backend tells meanwhile, and go to it one after the
 * other.
 */
export function useCart() {
  /** What the backend doesn't know yet, by row: pieces more or less, and ticks. */
  const steps = reactive(new Map<number, number>())
  const ticks = reactive(new Map<number, boolean>())

  const cart = useRecord(
    async () => {
      // An answer from before a change would take it back.
      await sending
      return getCart()
    },
    { cache: cartCache },
  )

  const countOf = ({ id, count }: CartRecord) => Math.max(1, (count || 1) + (steps.get(id) ?? 0))
  const cartItems = computed(() =>
    (cart.data.value?.validList ?? []).map((row) => {
      const selected = ticks.get(row.id) ?? row.selected
      return transformCartItem({ ...row, count: countOf(row), selected }, false)
    }),
  )
  const invalidItems = computed(() => (cart.data.value?.invalidList ?? []).map((row) => transformCartItem(row, true)))

  const setSteps = (id: number, many: number) => (many ? steps.set(id, many) : steps.delete(id))
  function step(id: number, by: 1 | -1) {
    const { quantity = 1, stock = 0 } = cartItems.value.find(({ cartId }) => cartId === id) ?? {}
    // From more than there is, one tap leads down to what there is.
    const more = by < 0 && stock && quantity > stock ? stock - quantity : by
    if (quantity + more > 0) setSteps(id, (steps.get(id) ?? 0) + more)
  }
  const select = (ids: number[], selected: boolean) => ids.forEach((id) => ticks.set(id, selected))

  const changeRows = (ids: number[], changes: Partial<CartRecord>) =>
    cart.change(({ validList = [] }) => ({
      validList: validList.map((row) => (ids.includes(row.id) ? { ...row, ...changes } : row)),
    }))
  async function remove(ids: number[]): Promise<ApiResponse> {
    // A step that came after this would be refused.
    await sending
    const reply = await removeFromCart(ids)
    const staying = ({ id }: CartRecord) => !ids.includes(id)
    if (hasSucceeded(reply))
      cart.change(({ validList = [], invalidList = [] }) => ({
        validList: validList.filter(staying),
        invalidList: invalidList.filter(staying),
      }))
    return reply
  }

  /** Null when the backend has refused. */
  async function send<Data>(change: () => Promise<ApiResponse<Data>>): Promise<ApiResponse<Data> | null> {
    let reply: ApiResponse<Data> | null = null
    const trouble = await sendAndGetError(async () => (reply = await change()), { failed: '修改失败，请稍后重试' })
    if (trouble !== null) showToast({ title: trouble })
    return trouble === null ? reply : null
  }
  // What is refused goes back to what it was. Whoever has tapped again meanwhile gets that sent, too.
  async function sendTicks(selected: boolean): Promise<boolean> {
    const ids = [...ticks.keys()].filter((id) => ticks.get(id) === selected)
    const reply = await send(() => selectInCart(ids, selected))
    if (reply) changeRows(ids, { selected })
    for (const id of ids) if (ticks.get(id) === selected) ticks.delete(id)
    return !!reply
  }
  async function sendSteps(id: number, many: number): Promise<boolean> {
    const reply = await send(() => changeCartCount(id, many))
    if (reply) changeRows([id], { count: reply.data })
    // Also after a lost answer: the pieces may be there, and would be put in twice.
    setSteps(id, (steps.get(id) ?? 0) - many)
    return !!reply
  }

  let sending: Promise<boolean> | undefined
  /** False when the backend has refused some of it. */
  async function sendChanges(): Promise<boolean> {
    let isAgreed = true
    while (ticks.size || steps.size) {
      const [selected] = ticks.values()
      const [[id, many] = []] = steps
      const isDone = selected === undefined ? await sendSteps(id!, many!) : await sendTicks(selected)
      isAgreed &&= isDone
    }
    // Another phone may have been here.
    if (!isAgreed) void cart.refresh()
    return isAgreed
  }
  watch([steps, ticks], () => void (sending ??= sendChanges().finally(() => (sending = undefined))))

  /** The backend has told or agreed to what is shown. */
  async function finish(): Promise<boolean> {
    if ((await sending) === false) return false
    const { isFromCache: isStored, isLoading, errorMessage: trouble, refresh } = cart
    if (!isStored.value && !isLoading.value && !trouble.value) return true
    if (await refresh()) return true
    showToast({ title: trouble.value })
    return false
  }
  /** The same, for somebody who waits; who can't go on reads why. */
  async function settle(): Promise<boolean> {
    const isSettled = await Promise.race([finish(), new Promise<void>((done) => setTimeout(done, PATIENCE))])
    if (isSettled === undefined) showToast({ title: '网络不太好，购物车还没有更新，请稍后再试' })
    return !!isSettled
  }

  watch(cartItems, (items) => {
    if (!cart.isKnown.value) return
    keepCartCount(items.reduce((sum, { quantity }) => sum + quantity, 0))
    storage.trySet('cartItems', items)
  })
  return { cart, cartItems, invalidItems, step, select, remove, settle }
}
