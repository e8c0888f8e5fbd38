import { ORDER_STATUS } from '../../app/data/general/codes'
import type { OrderDetailRecord } from '../../app/data/shop/order'
import { TRADE_ORDER } from '../../app/services/endpoints/shop'
import { COLLECTOR, XIAOLIN } from '../users/accounts'
import { type RouteModule, ok, paginate, refuse, GONE } from '../core/routes'
import { defineTable } from '../core/store'
import { GOODS } from './goods'

interface Order extends OrderDetailRecord {
  userId: number
}

const HOUR = 3_600_000

const { UNPAID, UNSHIPPED, SHIPPING, ARRIVED, CANCELLED } = ORDER_STATUS

/**
 * Reductions for a whole order, in fen. They are divided equally among the pieces of the first product, so choose
 * amounts without a remainder.
 */
type OrderReductions = Partial<Pick<Order, 'discountPrice' | 'couponPrice' | 'pointPrice' | 'vipPrice'>>

interface SampleOrder {
  id: number
  userId: number
  status: number
  hoursAgo: number
  lines: [skuId: number, count: number][]
  /** Subtracted from the price of the first product. */
  reductions?: OrderReductions
  otherFields?: Partial<Order>
  /** True if the parcel has been delivered, although the status of the order is still "shipping". */
  isDelivered?: boolean
  hasAfterSale?: boolean
}

const RECEIVERS: Record<number, Partial<Order>> = {
  [XIAOLIN]: {
    receiverName: '小林',
    receiverMobile: '13800005207',
    receiverAreaName: '浙江省 杭州市 西湖区',
    receiverDetailAddress: '翠苑街道青荷苑3幢502室',
  },
  [COLLECTOR]: {
    receiverName: '阿满',
    receiverMobile: '13700002648',
    receiverAreaName: '北京市 朝阳区',
    receiverDetailAddress: '枫林里小区7号楼2单元',
  },
}

/** Sample orders. The app can't create new ones. */
const SAMPLE_ORDERS: SampleOrder[] = [
  { id: 1, userId: XIAOLIN, status: CANCELLED, hoursAgo: 2900, lines: [[5121, 1]] },
  {
    id: 2,
    userId: XIAOLIN,
    status: ARRIVED,
    hoursAgo: 2400,
    lines: [[5111, 1]],
    reductions: { discountPrice: 2000, couponPrice: 3000, pointPrice: 500, vipPrice: 299 },
    otherFields: { commentStatus: true, userRemark: '请放在门口的柜子里，不用敲门，家里的狗会叫。' },
  },
  {
    id: 3,
    userId: XIAOLIN,
    status: ARRIVED,
    hoursAgo: 900,
    lines: [
      [5071, 2],
      [5341, 2],
    ],
    otherFields: { commentStatus: true, deliveryPrice: 800 },
  },
  { id: 4, userId: XIAOLIN, status: ARRIVED, hoursAgo: 420, lines: [[5371, 3]] },
  { id: 5, userId: XIAOLIN, status: ARRIVED, hoursAgo: 300, lines: [[5041, 1]], hasAfterSale: true },
  { id: 6, userId: XIAOLIN, status: SHIPPING, hoursAgo: 75, lines: [[5241, 1]], isDelivered: true },
  { id: 7, userId: XIAOLIN, status: SHIPPING, hoursAgo: 50, lines: [[5171, 1]], reductions: { couponPrice: 659 } },
  {
    id: 8,
    userId: XIAOLIN,
    status: UNSHIPPED,
    hoursAgo: 20,
    lines: [
      [5331, 2],
      [5011, 1],
    ],
  },
  {
    id: 9,
    userId: XIAOLIN,
    status: UNPAID,
    hoursAgo: 1,
    lines: [
      [5031, 1],
      [5041, 1],
    ],
  },
  // Many orders for one user. Only the oldest five have an open complaint.
  ...Array.from({ length: 35 }, (_, index): SampleOrder => ({
    id: 101 + index,
    userId: COLLECTOR,
    status: index < 5 ? ARRIVED : [ARRIVED, ARRIVED, SHIPPING, UNSHIPPED, CANCELLED][index % 5]!,
    hoursAgo: (35 - index) * 60,
    lines: [[(501 + ((index * 3) % 48)) * 10 + 1, 1 + (index % 3)]],
    otherFields: { commentStatus: index % 2 === 0 },
    hasAfterSale: index < 5,
  })),
]

/** Returns an order number. It consists of the local time of the order and three more digits. */
const createOrderNumber = (id: number, time: number) =>
  new Date(time).toLocaleString('sv').replace(/\D/g, '') + String((id * 37) % 1000).padStart(3, '0')

function createOrder({
  id,
  userId,
  status,
  hoursAgo,
  lines,
  reductions = {},
  otherFields,
  isDelivered,
  hasAfterSale,
}: SampleOrder): Order {
  const createTime = Date.now() - hoursAgo * HOUR
  const isPaid = status !== UNPAID && status !== CANCELLED
  const isSent = status === SHIPPING || status === ARRIVED
  const products = new Map(GOODS.createSampleRecords().map((product) => [product.id, product]))
  const reduction = Object.values(reductions).reduce((sum, amount) => sum + amount, 0)

  const goods = lines.map(([skuId, count]) => {
    const product = products.get(Math.floor(skuId / 10))!
    return { count, product, sku: product.skus.find((sku) => sku.id === skuId)! }
  })
  const totalPrice = goods.reduce((sum, { sku, count }) => sum + sku.price * count, 0)
  const deliveryPrice = otherFields?.deliveryPrice ?? 0
  return {
    id,
    userId,
    no: createOrderNumber(id, createTime),
    status,
    commentStatus: false,
    createTime,
    totalPrice,
    discountPrice: 0,
    couponPrice: 0,
    pointPrice: 0,
    vipPrice: 0,
    ...reductions,
    deliveryPrice,
    payPrice: totalPrice - reduction + deliveryPrice,
    productCount: goods.reduce((sum, { count }) => sum + count, 0),
    payTime: isPaid ? createTime + 3 * 60_000 : undefined,
    payChannelName: isPaid ? '微信支付' : '',
    logisticsNo: isSent ? `YT${7_350_000_000_000 + id * 91_733}` : '',
    userRemark: '',
    ...RECEIVERS[userId],
    ...otherFields,
    receiveTime: status === ARRIVED || isDelivered ? createTime + 70 * HOUR : undefined,
    items: goods.map(({ product, sku, count }, line) => ({
      id: id * 10 + line,
      spuName: product.name,
      properties: sku.properties,
      payPrice: sku.price - (line ? 0 : reduction / count),
      count,
      picUrl: sku.picUrl,
      afterSaleStatus: hasAfterSale ? 10 : null,
    })),
  }
}

const ORDERS = defineTable<Order>('orders', () => SAMPLE_ORDERS.map(createOrder))

export const orders: RouteModule = ({ api, store }) => {
  const table = store.open(ORDERS)

  api.get(TRADE_ORDER.PAGE, ({ user, input }) => {
    const userOrders = table
      .where('userId', user.id)
      .filter(
        ({ status, commentStatus }) =>
          input.matchesFilter('status', status) && input.matchesFilter('commentStatus', commentStatus),
      )
    return ok(paginate(userOrders.reverse(), input))
  })

  api.get(TRADE_ORDER.GET_DETAIL, ({ user, input }) => {
    const order = table.where('userId', user.id).find(({ id }) => String(id) === input.text('id'))
    return ok(order ?? refuse(GONE, '订单不存在'))
  })
}
