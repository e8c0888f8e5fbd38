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
import { readHandover } from './handover'

/** One line of the order as it is shown. */
interface OrderLine {
  productId: string
  skuId: number | string
  name: string
  spec: string
  /** "¥65.88", for one piece. */
  price: string
  quantity: number
  image: string
  /** Fen, for all pieces. */
  total: number
}

function lineOf(item: Partial<BuyNowItem>): OrderLine {
  return {
    productId: item.productId || '',
    skuId: item.skuId || '',
    name: item.name || '商品',
    // A product page ends it with "×1", however many are wanted.
    spec: item.spec?.replace(/ ×1$/, '') || '默认规格',
    price: item.price || '¥0',
    quantity: item.quantity || 1,
    image: item.image || '/static/cat/1.png',
    total: toFen(item.totalPrice ?? '') || 0,
  }
}

const pricesOf = ({ price }: SkuRecord, quantity: number) => ({
  price: formatPrice(price),
  totalPrice: formatYuan(price * quantity),
})

interface OrderGoods {
  goods: LoadState & { data: Readonly<Ref<object | null>> }
  lines: Readonly<Ref<OrderLine[]>>
  /** How many lines the user has chosen. */
  wanted: number
}

/** Rows of the cart as they are by now. */
function useCartRows(cartIds: string): OrderGoods {
  const wanted = cartIds.split(',')
  const cart = useRecord(getCart, { cache: cartCache })
  const lines = computed(() =>
    (cart.data.value?.validList ?? [])
      .filter(({ id }) => wanted.includes(String(id)))
      .map(({ count: quantity = 1, spu, sku }) =>
        lineOf({
          productId: spu && String(spu.id),
          skuId: sku?.id,
          name: spu?.name,
          spec: sku && formatVariantName(sku),
          quantity,
          image: $staticUrl(sku?.picUrl) || $staticUrl(spu?.picUrl),
          ...(sku && pricesOf(sku, quantity)),
        }),
      ),
  )
  return { goods: cart, lines, wanted: wanted.length }
}

/** The one product that a product page has handed over, at the price that it has by now. */
function useProduct(productInfo: string): OrderGoods {
  const item = (productInfo && readHandover<BuyNowItem>(productInfo, '商品信息错误')) || {}
  const { productId, skuId, quantity = 1 } = item
  const product = useRecord<Partial<SpuRecord>>(
    async () => (productId ? getProduct(productId) : { code: 0, data: {} }),
    { cache: productId ? getProductCache(productId) : undefined },
  )
  const lines = computed(() => {
    const { skus } = product.data.value ?? {}
    if (!skus) return [lineOf(item)]
    const sku = skus.find(({ id, stock }) => id === skuId && stock !== 0)
    return sku ? [lineOf({ ...item, ...pricesOf(sku, quantity) })] : []
  })
  return { goods: product, lines, wanted: 1 }
}

/** What is ordered. Its prices are those of the backend's answer, once `goods` has one. */
export function useOrderGoods({ productInfo = '', cartIds }: Record<string, string>) {
  const { goods, lines, wanted } = cartIds === undefined ? useProduct(productInfo) : useCartRows(cartIds)
  return {
    goods,
    lines,
    /** Fen. */
    totalPrice: computed(() => lines.value.reduce((sum, { total }) => sum + total, 0)),
    /** Rows that have been sold out or deleted since the user chose them. */
    lost: computed(() => wanted - lines.value.length),
  }
}
