import { computed } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { getCart } from '../../../data/shop/cart'
import type { BuyNowItem } from '../../../data/shop/checkout'
import { nameVariant } from '../../../data/shop/product'
import { formatPrice, toFen } from '../../../data/general/money'
import { $staticUrl } from '../../../services/environment'
import { storedCopies } from '../../../services/stored-copy'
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

/** What is ordered: the one product that a product page has handed over, or rows of the cart as they are by now. */
export function useOrderGoods({ productInfo, cartIds }: Record<string, string>) {
  const wanted = cartIds?.split(',') ?? []

  async function getRows() {
    const { data, ...reply } = await getCart()
    const rows = data?.validList?.filter(({ id }) => wanted.includes(String(id)))
    const lines = rows?.map(({ count = 1, spu, sku }) =>
      lineOf({
        productId: spu && String(spu.id),
        skuId: sku?.id,
        name: spu?.name,
        spec: sku && nameVariant(sku),
        price: formatPrice(sku?.price ?? 0),
        quantity: count,
        image: $staticUrl(sku?.picUrl) || $staticUrl(spu?.picUrl),
        totalPrice: String(((sku?.price ?? 0) * count) / 100),
      }),
    )
    return { ...reply, data: lines && { lines } }
  }
  const item = productInfo ? readHandover<BuyNowItem>(productInfo, '商品信息错误') : null
  const getProduct = async () => ({ code: 0, data: { lines: [lineOf(item ?? {})] } })
  const goods = useRecord<{ lines: OrderLine[] }>(wanted.length ? getRows : getProduct, {
    copy: wanted.length ? storedCopies('cart_orders', () => cartIds!) : undefined,
  })

  const lines = computed(() => goods.data.value?.lines ?? [])
  return {
    goods,
    lines,
    /** Fen. */
    totalPrice: computed(() => lines.value.reduce((sum, { total }) => sum + total, 0)),
    /** Rows that have been sold out or deleted since the user chose them. */
    lost: computed(() => (wanted.length ? wanted.length - lines.value.length : 0)),
  }
}
