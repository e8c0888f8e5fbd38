import type { OrderRecord } from '../../data/shop/order'
import { formatPrice } from '../../data/general/money'
import { formatTime } from '../../data/general/time-labels'
import { statusOf, viewProducts, type OrderProduct, type OrderStatus } from './order-view'

/** An order as the list shows it. */
export interface OrderListItem {
  id: number
  orderNo: string
  createTime: string
  status: OrderStatus
  totalQuantity: number
  /** "¥128.00" */
  totalPrice: string
  products: OrderProduct[]
  hasAfterSale: boolean
}

/** A complaint that is under way counts for more than anything else. */
export function formatOrder(record: OrderRecord): OrderListItem {
  const products = viewProducts(record)
  const hasAfterSale = products.some((product) => product.hasAfterSale)
  return {
    id: record.id,
    orderNo: record.no ?? '',
    createTime: formatTime(record.createTime, 'YYYY-MM-DD HH:mm'),
    status: hasAfterSale ? 'aftersale' : statusOf(record),
    totalQuantity: products.reduce((sum, { quantity }) => sum + quantity, 0),
    totalPrice: formatPrice(record.payPrice ?? 0),
    products,
    hasAfterSale,
  }
}
