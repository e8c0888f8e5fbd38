/** Shop products. */
export const PRODUCT_SPU = {
  LIST_BY_IDS: '/app-api/product/spu/list-by-ids',
  PAGE: '/app-api/product/spu/page',
  GET_DETAIL: '/app-api/product/spu/get-detail',
} as const

/** Product categories. */
export const PRODUCT_CATEGORY = {
  LIST: '/app-api/product/category/list',
} as const

/** Product reviews. */
export const PRODUCT_COMMENT = {
  PAGE: '/app-api/product/comment/page',
} as const

/** Favourite products. */
export const FAVORITE = {
  PAGE: '/app-api/product/favorite/page',
  ADD: '/app-api/product/favorite/create',
  DELETE: '/app-api/product/favorite/delete',
  CHECK: '/app-api/product/favorite/exits',
} as const

/** The shopping cart. */
export const CART = {
  LIST: '/app-api/trade/cart/list',
  ADD: '/app-api/trade/cart/add',
  UPDATE: '/app-api/trade/cart/update-count',
  UPDATE_SELECTED: '/app-api/trade/cart/update-selected',
  DELETE: '/app-api/trade/cart/delete',
} as const

/** Delivery addresses. */
export const ADDRESS = {
  LIST: '/app-api/member/address/list',
  GET: '/app-api/member/address/get',
  CREATE: '/app-api/member/address/create',
  UPDATE: '/app-api/member/address/update',
  DELETE: '/app-api/member/address/delete',
} as const

/** Orders. */
export const TRADE_ORDER = {
  PAGE: '/app-api/trade/order/page',
  GET_DETAIL: '/app-api/trade/order/get-detail',
  GET_ITEM: '/app-api/trade/order/item/get',
} as const

/** Payment channels. */
export const PAY_CHANNEL = {
  GET: '/app-api/pay/channel/get',
  LIST: '/app-api/pay/channel/list',
} as const

/** Coupons. */
export const COUPON = {
  PAGE: '/app-api/promotion/coupon/page',
  GET: '/app-api/promotion/coupon/get',
  TAKE: '/app-api/promotion/coupon/take',
  USE: '/app-api/promotion/coupon/use',
} as const

/** Coupon templates. */
export const COUPON_TEMPLATE = {
  PAGE: '/app-api/promotion/coupon-template/page',
  GET: '/app-api/promotion/coupon-template/get',
} as const

/** Reward activities. */
export const REWARD_ACTIVITY = {
  GET: '/app-api/promotion/reward-activity/get',
  PAGE: '/app-api/promotion/reward-activity/page',
  LIST: '/app-api/promotion/reward-activity/list',
} as const

/** Products in the points mall, where users pay with points. */
export const POINT_ACTIVITY = {
  PAGE: '/app-api/promotion/point-activity/page',
  GET_DETAIL: '/app-api/promotion/point-activity/get-detail',
  LIST_BY_IDS: '/app-api/promotion/point-activity/list-by-ids',
} as const

/** Banners. */
export const BANNER = {
  LIST: '/app-api/promotion/banner/list',
} as const

/** Older paths for products. */
export const SHOP = {
  PRODUCTS: '/shop/products',
  PRODUCT_DETAIL: '/shop/product',
  CATEGORIES: '/shop/categories',
} as const

/** Older paths for orders. */
export const ORDER = {
  LIST: '/order/list',
  CREATE: '/order/create',
  DETAIL: '/order/detail',
  CANCEL: '/order/cancel',
} as const
