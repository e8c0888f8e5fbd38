import type { FactRow } from '../../components/FactRows.vue'
import type { OrderDetailRecord } from '../../data/shop/order'
import { ORDER_STATUS } from '../../data/general/codes'
import { formatPrice } from '../../data/general/money'
import { formatTime, type Time } from '../../data/general/time-labels'
import { getOrderStatus, toOrderProducts } from './order-view'

/**
 * Returns the rows of an order's bill. The first discount row is the sum of all discounts. The rows for the coupon,
 * points and VIP discount only explain that sum and are not subtracted again.
 */
export function formatBill(record: OrderDetailRecord): FactRow[] {
  const { totalPrice = 0, discountPrice = 0, couponPrice = 0, pointPrice = 0, vipPrice = 0 } = record
  const { deliveryPrice = 0, payPrice = 0 } = record
  const formatDiscountRow = (label: string, fen: number, look: FactRow['look']): FactRow[] =>
    fen > 0 ? [{ label, value: formatPrice(-fen), look }] : []
  return [
    { label: '商品金额', value: formatPrice(totalPrice) },
    ...formatDiscountRow('商品优惠', discountPrice + couponPrice + pointPrice + vipPrice, 'off'),
    ...formatDiscountRow('优惠券', couponPrice, 'part'),
    ...formatDiscountRow('积分抵扣', pointPrice, 'part'),
    ...formatDiscountRow('VIP减免', vipPrice, 'part'),
    { label: '配送费', value: deliveryPrice > 0 ? formatPrice(deliveryPrice) : '免运费' },
    { label: '实付金额', value: formatPrice(payPrice), look: 'all' },
  ]
}

function formatLogisticsStatus({ status, logisticsNo, receiveTime }: OrderDetailRecord): string {
  if (status !== ORDER_STATUS.SHIPPING || !logisticsNo) return ''
  return receiveTime ? '已签收' : '运输中'
}

const formatOrderTime = (time: Time) => formatTime(time, 'YYYY-MM-DD HH:mm:ss')

/** Converts an order into the form that its page shows. */
export function formatOrderDetail(record: OrderDetailRecord) {
  return {
    status: getOrderStatus(record),
    logisticsStatus: formatLogisticsStatus(record),
    address: {
      name: record.receiverName ?? '',
      phone: record.receiverMobile ?? '',
      detail: `${record.receiverAreaName ?? ''} ${record.receiverDetailAddress ?? ''}`.trim(),
    },
    products: toOrderProducts(record),
    facts: [
      { label: '订单编号', value: record.no ?? '' },
      { label: '下单时间', value: formatOrderTime(record.createTime) },
      ...[
        { label: '支付时间', value: formatOrderTime(record.payTime) },
        { label: '支付方式', value: record.payChannelName ?? '' },
      ].filter(({ value }) => value),
    ],
    bill: formatBill(record),
    totalPrice: formatPrice(record.payPrice ?? 0),
    userRemark: record.userRemark ?? '',
  }
}
