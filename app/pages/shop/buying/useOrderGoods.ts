import { computed, type Ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import type { LoadState } from '../../../composables/useAutoRefresh'
import { cartCache, getCart } from '../../../data/shop/cart'
import type { BuyNowItem } from '../../../data/shop/checkout'
import {
  getProductCache,
  getProduct,
  formatVariantName,
  type SkuRecord,
  type SpuRecord,
} from '../../../data/shop/product'
import { formatPrice, formatYuan, toFen } from '../../../data/general/money'
import { $staticUrl } from '../../../services/environment'
import { parseJsonOrShowError } from './local-order'

/** One product of the order in the form that the page shows. */
interface OrderLine {
  productId: string
  skuId: number | string
  name: string
  spec: string
  /** The price of one piece, such as "¥65.88". */
  price: string
  quantity: number
  image: string
  /** The price of all pieces, in fen. */
  total: number
}

function toOrderLine(item: Partial<BuyNowItem>): OrderLine {
  return {
    productId: item.productId || '',
    skuId: item.skuId || '',
    name: item.name || '商品',
    // The product page always adds "×1" to the name of the variant, whatever the quantity is.
    spec: item.spec?.replace(/ ×1$/, '') || '默认规格',
    price: item.price || '¥0',
    quantity: item.quantity || 1,
    image: item.image || '/static/cat/1.png',
    total: toFen(item.totalPrice ?? '') || 0,
  }
}

const formatUnitAndTotalPrice = ({ price }: SkuRecord, quantity: number) => ({
  price: formatPrice(price),
  totalPrice: formatYuan(price * quantity),
})

interface OrderGoods {
  /** The loaded cart or product that contains the data of `lines`, with its loading state. */
  goods: LoadState & { data: Readonly<Ref<object | null>> }
  lines: Readonly<Ref<OrderLine[]>>
  /** The number of products that the user has selected. Some of them may no longer be available. */
  selectedCount: number
}

/** Loads the selected rows of the cart with their current prices. `cartIds` is a list of ids, separated by commas. */
function useGoodsFromCart(cartIds: string): OrderGoods {
  const selectedIds = cartIds.split(',')
  const cart = useRecord(getCart, { cache: cartCache })
  const lines = computed(() =>
    (cart.data.value?.validList ?? [])
      .filter(({ id }) => selectedIds.includes(String(id)))
      .map(({ count: quantity = 1, spu, sku }) =>
        toOrderLine({
          productId: spu && String(spu.id),
          skuId: sku?.id,
          name: spu?.name,
          spec: sku && formatVariantName(sku),
          quantity,
          image: $staticUrl(sku?.picUrl) || $staticUrl(spu?.picUrl),
          ...(sku && formatUnitAndTotalPrice(sku, quantity)),
        }),
      ),
  )
  return { goods: cart, lines, selectedCount: selectedIds.length }
}

/** Loads the current price of the single product that a product page has passed as JSON text. */
function useGoodsFromProductPage(productJson: string): OrderGoods {
  const item = (productJson && parseJsonOrShowError<BuyNowItem>(productJson, '商品信息错误')) || {}
  const { productId, skuId, quantity = 1 } = item
  const product = useRecord<Partial<SpuRecord>>(
    async () => (productId ? getProduct(productId) : { code: 0, data: {} }),
    { cache: productId ? getProductCache(productId) : undefined },
  )
  const lines = computed(() => {
    const { skus } = product.data.value ?? {}
    if (!skus) return [toOrderLine(item)]
    const sku = skus.find(({ id, stock }) => id === skuId && stock !== 0)
    return sku ? [toOrderLine({ ...item, ...formatUnitAndTotalPrice(sku, quantity) })] : []
  })
  return { goods: product, lines, selectedCount: 1 }
}

/**
 * Loads the products of an order. The query of the order page contains either one product (`productInfo`) or the ids of
 * rows of the cart (`cartIds`). The prices are up to date as soon as `goods` is loaded.
 */
export function useOrderGoods({ productInfo = '', cartIds }: Record<string, string>) {
  const { goods, lines, selectedCount } =
    cartIds === undefined ? useGoodsFromProductPage(productInfo) : useGoodsFromCart(cartIds)
  return {
    goods,
    lines,
    /** The price of all products, in fen. */
    totalPrice: computed(() => lines.value.reduce((sum, { total }) => sum + total, 0)),
    /** The number of products that were sold out or deleted after the user had selected them. */
    missingCount: computed(() => selectedCount - lines.value.length),
  }
}
