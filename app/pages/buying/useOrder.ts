import { computed } from 'vue'
import { useAddresses } from '../../composables/useAddresses'
import { askUnbidden, useUpkeep } from '../../composables/useUpkeep'
import { takeChosenAddress } from '../../data/shop/address'
import { discountOf, missingFor, takeChosenCoupon, transformCoupon } from '../../data/shop/coupon'
import { onShow, usePage } from '../../shell/page'
import { useOrderDraft } from './order-draft'
import { useOrderGoods } from './useOrderGoods'

/** An order before it is submitted: what, where to, with which coupon, and what that comes to. Amounts are fen. */
export function useOrder() {
  const page = usePage()!
  const { goods, lines, totalPrice, lost } = useOrderGoods(page.query)
  const draft = useOrderDraft(page.fullPath)

  const { addresses, addressList } = useAddresses()
  useUpkeep(() => addresses)
  /** What the user has chosen, while it exists; else the default one, else the first. */
  const address = computed(
    () =>
      addressList.value.find(({ id }) => id === draft.addressId) ??
      addressList.value.find(({ isDefault }) => isDefault) ??
      addressList.value[0],
  )

  /** The chosen coupon, while these goods can have it. */
  const coupon = computed(() => {
    const chosen = draft.coupon && transformCoupon(draft.coupon.rawData)
    return chosen?.isAvailable && !missingFor(chosen, totalPrice.value) ? chosen : null
  })
  const couponDiscount = computed(() => (coupon.value ? discountOf(coupon.value, totalPrice.value) : 0))
  const finalPrice = computed(() => Math.max(0, totalPrice.value - couponDiscount.value))

  // What the user has chosen on the pages that this one opens.
  onShow(() => {
    draft.addressId = takeChosenAddress() ?? draft.addressId
    const chosen = takeChosenCoupon()
    if (chosen !== undefined) draft.coupon = chosen
  })

  /** What the user has read and agrees to; undefined while goods or address are missing. */
  const order = computed(() => {
    const [first] = lines.value
    if (!first || !address.value) return undefined
    const productQuantity = lines.value.reduce((all, { quantity }) => all + quantity, 0)
    return {
      productId: first.productId,
      skuId: first.skuId,
      productName: lines.value.length > 1 ? `${first.name}等${productQuantity}件商品` : first.name,
      productSpec: first.spec,
      productImage: first.image,
      productQuantity,
      productPrice: totalPrice.value / 100,
      deliveryFee: 0,
      couponDiscount: couponDiscount.value / 100,
      totalAmount: finalPrice.value / 100,
      address: address.value,
      deliveryMethod: '',
      remark: draft.remark,
    }
  })

  /** Another phone may have changed the addresses or the cart. */
  const refresh = () => askUnbidden(() => Promise.all([addresses.refresh(), goods.refresh()]))

  return {
    goods,
    lines,
    lost,
    totalPrice,
    draft,
    addresses,
    address,
    coupon,
    couponDiscount,
    finalPrice,
    order,
    refresh,
  }
}
