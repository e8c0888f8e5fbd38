import { computed, watch } from 'vue'
import { troubleWith } from '../../../composables/attempt'
import { useRecord } from '../../../composables/useRecord'
import { getCart, selectInCart, setCartCount, type CartRecord } from '../../../data/shop/cart'
import { describeVariant } from '../../../data/shop/product'
import { $staticUrl } from '../../../services/environment'
import type { ApiResponse } from '../../../services/reply'
import type { StoredCopy } from '../../../services/stored-copy'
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
    specification: describeVariant(sku?.properties, ' · ') || `SKU ID: ${sku?.id}`,
    stock: sku?.stock ?? 0,
    isInvalid,
  }
}

interface Cart {
  valid: CartItem[]
  invalid: CartItem[]
}

/** Shown at once, until the backend answers. */
const copy: StoredCopy = {
  get: <Value>() => {
    const valid = storage.get('cartItems')
    return (Array.isArray(valid) ? { valid, invalid: [] } : undefined) as Value | undefined
  },
  set: (cart) => storage.trySet('cartItems', (cart as Cart | null)?.valid),
}

/** What the user changes in a row. */
type Changeable = Pick<CartItem, 'quantity' | 'selected'>

/** The user's cart. Steps and ticks show at once and go to the backend one after the other. */
export function useCart() {
  /** What the backend has told or agreed to, by row. */
  const agreed = new Map<number, Changeable>()
  let sending: Promise<void> | undefined

  const cart = useRecord(
    async (): Promise<ApiResponse<Cart>> => {
      // An answer from before a change would take it back.
      await sending
      const { data, ...reply } = await getCart()
      if (!data) return reply
      const valid = (data.validList ?? []).map((record) => transformCartItem(record, false))
      agreed.clear()
      for (const { cartId, quantity, selected } of valid) agreed.set(cartId, { quantity, selected })
      return { ...reply, data: { valid, invalid: (data.invalidList ?? []).map((one) => transformCartItem(one, true)) } }
    },
    { copy },
  )
  const cartItems = computed(() => cart.data.value?.valid ?? [])
  const invalidItems = computed(() => cart.data.value?.invalid ?? [])

  /** `changes` are made to the rows as they are now, which a quick second tap has not seen drawn yet. */
  const change = (cartIds: number[], changes: (item: CartItem) => Partial<Changeable>) =>
    cart.change({
      valid: cartItems.value.map((item) => (cartIds.includes(item.cartId) ? { ...item, ...changes(item) } : item)),
    })
  const remove = (cartIds: number[]) => {
    const staying = ({ cartId }: CartItem) => !cartIds.includes(cartId)
    cart.change({ valid: cartItems.value.filter(staying), invalid: invalidItems.value.filter(staying) })
  }

  /** What the backend doesn't know yet: all ticks of one kind together, or the quantity of one row. */
  function nextChange() {
    const differs = (field: keyof Changeable) => (item: CartItem) =>
      agreed.has(item.cartId) && agreed.get(item.cartId)![field] !== item[field]
    const ticks = cartItems.value.filter(differs('selected'))
    if (ticks.length) {
      const { selected } = ticks[0]!
      const ids = ticks.filter((item) => item.selected === selected).map(({ cartId }) => cartId)
      return { ids, field: 'selected' as const, value: selected, send: () => selectInCart(ids, selected) }
    }
    const row = cartItems.value.find(differs('quantity'))
    if (!row) return null
    const { cartId, quantity } = row
    return { ids: [cartId], field: 'quantity' as const, value: quantity, send: () => setCartCount(cartId, quantity) }
  }

  async function sendChanges() {
    let isRefused = false
    for (let next = nextChange(); next; next = nextChange()) {
      const { ids, field, value, send } = next
      const trouble = await troubleWith(send, { failed: '修改失败，请稍后重试' })
      if (!trouble) {
        for (const id of ids) agreed.set(id, { ...agreed.get(id)!, [field]: value })
        continue
      }
      isRefused = true
      showToast({ title: trouble })
      // Where the user has gone on meanwhile, the newer value has its own try.
      change(ids, (item) => (item[field] === value ? { [field]: agreed.get(item.cartId)![field] } : {}))
    }
    // Another phone may have been here.
    if (isRefused) void cart.refresh()
  }
  /** Settles when the backend knows all that is shown. */
  const settle = () => (sending ??= sendChanges().finally(() => (sending = undefined)))

  watch(cartItems, (items) => {
    if (!cart.isKnown.value) return
    keepCartCount(items.reduce((sum, { quantity }) => sum + quantity, 0))
    void settle()
  })

  return { cart, cartItems, invalidItems, change, remove, settle }
}
