import { computed, type Ref } from 'vue'
import { getDiscountAmount, getMissingAmount, takeSelectedCoupon, transformCoupon } from '../../../data/shop/coupon'
import { goToPage } from '../../../services/go-to-page'
import { onShow } from '../../../shell/page'
import type { OrderDraft } from './order-draft'

/**
 * The coupon that the user has chosen, while goods of that worth can have it, and what it takes off. Amounts are fen.
 */
export function useOrderCoupon(draft: OrderDraft, totalPrice: Readonly<Ref<number>>) {
  onShow(() => {
    const chosen = takeSelectedCoupon()
    if (chosen !== undefined) draft.coupon = chosen
  })
  const coupon = computed(() => {
    const chosen = draft.coupon && transformCoupon(draft.coupon.rawData)
    return chosen?.isAvailable && !getMissingAmount(chosen, totalPrice.value) ? chosen : null
  })
  const couponDiscount = computed(() => (coupon.value ? getDiscountAmount(coupon.value, totalPrice.value) : 0))

  const selectCoupon = () =>
    goToPage('/pagesB/user/coupon/coupon-list', {
      mode: 'select',
      orderAmount: totalPrice.value / 100,
      selectedCouponId: coupon.value?.id,
    })
  return { coupon, couponDiscount, selectCoupon }
}
