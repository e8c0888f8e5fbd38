import { TRADE_ORDER } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'

/** One product in an order. */
export interface OrderItem {
  id: number
  spuName?: string
  properties?: { propertyName: string; valueName: string }[] | null
  /** The price in fen that was paid for one piece, after all discounts. */
  payPrice?: number
  count?: number
  picUrl?: string
  /** Above 0 while a complaint about this product is being processed. */
  afterSaleStatus?: number | null
}

/** An order as the backend returns it. Amounts are in fen. */
export interface OrderRecord {
  id: number
  /** The order number that is shown to the user. */
  no?: string
  /** A value of `ORDER_STATUS`. */
  status: number
  /** Whether the buyer has reviewed the order. */
  commentStatus?: boolean
  payPrice?: number
  productCount?: number
  createTime?: Time
  items?: OrderItem[]
}

/** An order with all fields. Lists return only an `OrderRecord`. */
export interface OrderDetailRecord extends OrderRecord {
  /** The price of all products before discounts. */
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
