import type { FactRow } from '../../components/FactRows.vue'
import type { OrderDetailRecord } from '../../data/shop/order'
import { ORDER_STATUS } from '../../data/general/codes'
import { formatPrice } from '../../data/general/money'
import { formatTime, type Time } from '../../data/general/time-labels'
import { statusOf, viewProducts } from './order-view'

/** Coupon, points and VIP are parts of all reductions and are not taken off once more. */
export function billOf(record: OrderDetailRecord): FactRow[] {
  const { totalPrice = 0, discountPrice = 0, couponPrice = 0, pointPrice = 0, vipPrice = 0 } = record
  const { deliveryPrice = 0, payPrice = 0 } = record
  const off = (label: string, fen: number, look: FactRow['look']): FactRow[] =>
    fen > 0 ? [{ label, value: formatPrice(-fen), look }] : []
  return [
    { label: '商品金额', value: formatPrice(totalPrice) },
    ...off('商品优惠', discountPrice + couponPrice + pointPrice + vipPrice, 'off'),
    ...off('优惠券', couponPrice, 'part'),
    ...off('积分抵扣', pointPrice, 'part'),
    ...off('VIP减免', vipPrice, 'part'),
    { label: '配送费', value: deliveryPrice > 0 ? formatPrice(deliveryPrice) : '免运费' },
    { label: '实付金额', value: formatPrice(payPrice), look: 'all' },
  ]
}

function logisticsOf({ status, logisticsNo, receiveTime }: OrderDetailRecord): string {
  if (status !== ORDER_STATUS.SHIPPING || !logisticsNo) return ''
  return receiveTime ? '已签收' : '运输中'
}

const timeOf = (time: Time) => formatTime(time, 'YYYY-MM-DD HH:mm:ss')

/** One order as its page shows it. */
export function formatOrderDetail(record: OrderDetailRecord) {
  return {
    status: statusOf(record),
    logisticsStatus: logisticsOf(record),
    address: {
      name: record.receiverName ?? '',
      phone: record.receiverMobile ?? '',
      detail: `${record.receiverAreaName ?? ''} ${record.receiverDetailAddress ?? ''}`.trim(),
    },
    products: viewProducts(record),
    facts: [
      { label: '订单编号', value: record.no ?? '' },
      { label: '下单时间', value: timeOf(record.createTime) },
      ...[
        { label: '支付时间', value: timeOf(record.payTime) },
        { label: '支付方式', value: record.payChannelName ?? '' },
      ].filter(({ value }) => value),
    ],
    bill: billOf(record),
    totalPrice: formatPrice(record.payPrice ?? 0),
    userRemark: record.userRemark ?? '',
  }
}
