import { computed, type Ref } from 'vue'
import { getDiscountAmount, getMissingAmount, takeSelectedCoupon, transformCoupon } from '../../../data/shop/coupon'
import { goToPage } from '../../../services/go-to-page'
import { onShow } from '../../../shell/page'
import type { OrderDraft } from './order-draft'

/**
 * Provides the coupon that the user has selected for an order, and its discount. The coupon is only used if it is valid
 * and the products cost enough for it. Amounts are in fen.
 */
export function useOrderCoupon(draft: OrderDraft, totalPrice: Readonly<Ref<number>>) {
  /** Uses the coupon that the user has selected on the page with the coupons. */
  function applySelectedCoupon() {
    const selectedCoupon = takeSelectedCoupon()
    if (selectedCoupon !== undefined) draft.coupon = selectedCoupon
  }
  onShow(applySelectedCoupon)
  const coupon = computed(() => {
    const selectedCoupon = draft.coupon && transformCoupon(draft.coupon.rawData)
    return selectedCoupon?.isAvailable && !getMissingAmount(selectedCoupon, totalPrice.value) ? selectedCoupon : null
  })
  const couponDiscount = computed(() => (coupon.value ? getDiscountAmount(coupon.value, totalPrice.value) : 0))

  const openCouponList = () =>
    goToPage('/pagesB/user/coupon/coupon-list', {
      mode: 'select',
      orderAmount: totalPrice.value / 100,
      selectedCouponId: coupon.value?.id,
    })
  return { coupon, couponDiscount, selectCoupon: openCouponList }
}
