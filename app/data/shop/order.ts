import { TRADE_ORDER } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'

/** One line of an order. */
export interface OrderItem {
  id: number
  spuName?: string
  properties?: { propertyName: string; valueName: string }[] | null
  /** Fen paid for one piece, after all reductions. */
  payPrice?: number
  count?: number
  picUrl?: string
  /** Above 0 while a complaint about this line is under way. */
  afterSaleStatus?: number | null
}

/** An order as the backend keeps it. Amounts are fen. */
export interface OrderRecord {
  id: number
  /** The number that the user reads. */
  no?: string
  /** A value of `ORDER_STATUS`. */
  status: number
  /** The buyer has reviewed it. */
  commentStatus?: boolean
  payPrice?: number
  productCount?: number
  createTime?: Time
  items?: OrderItem[]
}

/** What only the record of a single order tells. */
export interface OrderDetailRecord extends OrderRecord {
  /** The goods before any reduction. */
  totalPrice?: number
  discountPrice?: number
  couponPrice?: number
  pointPrice?: number
  vipPrice?: number
  deliveryPrice?: number
  payTime?: Time
  payChannelName?: string
  logisticsNo?: string
  receiveTime?: Time
  userRemark?: string
  receiverName?: string
  receiverMobile?: string
  receiverAreaName?: string
  receiverDetailAddress?: string
}

export const listOrders = (page: PageQuery, filter: { status?: number; commentStatus?: boolean }) =>
  request<PageResult<OrderRecord>>({ url: TRADE_ORDER.PAGE, data: { ...page, ...filter } })

export const getOrder = (id: number | string) =>
  request<OrderDetailRecord>({ url: TRADE_ORDER.GET_DETAIL, data: { id, sync: false } })
