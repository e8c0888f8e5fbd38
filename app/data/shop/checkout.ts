import { fillPath } from '../../services/fill-path'

/** The page with all products of the shop. Open it with `goBackOrOpen`. */
export const SHOP_PAGE = '/pagesH/category/category'
const ORDER_PAGE = '/pagesH/order/order'

/** The data of one product that a product page passes to the order page. Amounts are texts in yuan. */
export interface BuyNowItem {
  productId: string
  skuId: number
  name: string
  /** The variant and the number of pieces, such as "500g 小粒 ×1". */
  spec: string
  /** The price of one piece, such as "¥65.88". */
  price: string
  quantity: number
  image: string
  /** The price of all pieces, such as "131.76". */
  totalPrice: string
}

/** Returns the path of the order page for one product. */
export const buildBuyNowPath = (item: BuyNowItem): string => fillPath(ORDER_PAGE, { productInfo: JSON.stringify(item) })

/**
 * Returns the path of the order page for rows of the cart. It contains only the ids of the rows, separated by commas,
 * because the order page requests their current data from the backend.
 */
export const buildCartOrderPath = (cartIds: number[]): string => fillPath(ORDER_PAGE, { cartIds: cartIds.join(',') })
