import { fillPath } from '../../services/fill-path'

/** All that is sold. `returnOrOpen` leads there. */
export const SHOP_PAGE = '/pagesH/category/category'
const ORDER_PAGE = '/pagesH/order/order'

/** What a product page hands to the order page. Amounts are texts in yuan. */
export interface BuyNowItem {
  productId: string
  skuId: number
  name: string
  /** "500g 小粒 ×1" */
  spec: string
  /** "¥65.88", for one piece. */
  price: string
  quantity: number
  image: string
  /** "131.76", for all pieces. */
  totalPrice: string
}

/** Where one product is ordered. */
export const buyNowPage = (item: BuyNowItem): string => fillPath(ORDER_PAGE, { productInfo: JSON.stringify(item) })

/**
 * Where rows of the cart are ordered. Only their ids travel, in `cartIds` as one text with commas: the order page asks
 * the backend what they are now.
 */
export const cartOrderPage = (cartIds: number[]): string => fillPath(ORDER_PAGE, { cartIds: cartIds.join(',') })
