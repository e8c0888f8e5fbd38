import type { OrderRecord } from '../../data/shop/order'
import { formatPrice } from '../../data/general/money'
import { formatTime } from '../../data/general/time-labels'
import { getOrderStatus, toOrderProducts, type OrderProduct, type OrderStatus } from './order-view'

/** An order in the form that the list shows. */
export interface OrderListItem {
  id: number
  orderNo: string
  createTime: string
  status: OrderStatus
  totalQuantity: number
  /** The price of the whole order, such as "¥128.00". */
  totalPrice: string
  products: OrderProduct[]
  hasAfterSale: boolean
}

/**
 * Converts an order into the form that the list shows. If there is an after-sales case for one of its products, that is
 * the status of the whole order.
 */
export function toOrderListItem(record: OrderRecord): OrderListItem {
  const products = toOrderProducts(record)
  const hasAfterSale = products.some((product) => product.hasAfterSale)
  return {
    id: record.id,
    orderNo: record.no ?? '',
    createTime: formatTime(record.createTime, 'YYYY-MM-DD HH:mm'),
    status: hasAfterSale ? 'aftersale' : getOrderStatus(record),
    totalQuantity: products.reduce((sum, { quantity }) => sum + quantity, 0),
    totalPrice: formatPrice(record.payPrice ?? 0),
    products,
    hasAfterSale,
  }
}
