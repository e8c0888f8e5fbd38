import type { OrderItem, OrderRecord } from '../../data/shop/order'
import { formatVariantProperties } from '../../data/shop/product'
import { ORDER_STATUS } from '../../data/general/codes'
import { formatPrice } from '../../data/general/money'
import { $staticUrl } from '../../services/environment'

/** The status of an order as the user sees it. */
export type OrderStatus =
  'unpaid' | 'unshipped' | 'shipping' | 'unevaluated' | 'completed' | 'cancelled' | 'aftersale' | 'unknown'

const statusMap: Record<number, OrderStatus> = {
  [ORDER_STATUS.UNPAID]: 'unpaid',
  [ORDER_STATUS.UNSHIPPED]: 'unshipped',
  [ORDER_STATUS.SHIPPING]: 'shipping',
  [ORDER_STATUS.ARRIVED]: 'completed',
  [ORDER_STATUS.CANCELLED]: 'cancelled',
}

/** Returns the status of an order. An order that has arrived is `unevaluated` until the user has written a review. */
export function getOrderStatus({ status, commentStatus }: OrderRecord): OrderStatus {
  if (status === ORDER_STATUS.ARRIVED && !commentStatus) return 'unevaluated'
  return statusMap[status] ?? 'unknown'
}

export interface OrderProduct {
  id: number
  name: string
  spec: string
  /** The price of one piece, such as "¥65.88". */
  price: string
  quantity: number
  image: string
  /** Whether there is an after-sales case for the product, such as a refund. */
  hasAfterSale: boolean
}

export const toOrderProducts = ({ items }: OrderRecord): OrderProduct[] =>
  (items ?? []).map(({ id, spuName, properties, payPrice, count, picUrl, afterSaleStatus }: OrderItem) => ({
    id,
    name: spuName || '商品',
    spec: formatVariantProperties(properties) || '默认规格',
    price: formatPrice(payPrice ?? 0),
    quantity: count ?? 1,
    image: $staticUrl(picUrl || '/static/product/1.png'),
    hasAfterSale: (afterSaleStatus ?? 0) > 0,
  }))

export type OrderAction =
  | 'cancel'
  | 'pay'
  | 'contact'
  | 'refund'
  | 'logistics'
  | 'confirm'
  | 'aftersale'
  | 'evaluate'
  | 'buyAgain'
  | 'progress'
  | 'delete'

export interface OrderButton {
  label: string
  action: OrderAction
  isPrimary?: boolean
}

const STATUS_BUTTONS: Partial<Record<OrderStatus, OrderButton[]>> = {
  unpaid: [
    { label: '取消订单', action: 'cancel' },
    { label: '立即支付', action: 'pay', isPrimary: true },
  ],
  unshipped: [
    { label: '联系商家', action: 'contact' },
    { label: '申请退款', action: 'refund' },
  ],
  shipping: [
    { label: '查看物流', action: 'logistics' },
    { label: '确认收货', action: 'confirm', isPrimary: true },
  ],
  unevaluated: [
    { label: '申请售后', action: 'aftersale' },
    { label: '评价', action: 'evaluate', isPrimary: true },
  ],
  completed: [
    { label: '再次购买', action: 'buyAgain' },
    { label: '申请售后', action: 'aftersale' },
  ],
  aftersale: [{ label: '查看进度', action: 'progress' }],
  cancelled: [
    { label: '删除订单', action: 'delete' },
    { label: '再次购买', action: 'buyAgain', isPrimary: true },
  ],
}

export const getOrderActions = (status: OrderStatus): OrderButton[] => STATUS_BUTTONS[status] ?? []
