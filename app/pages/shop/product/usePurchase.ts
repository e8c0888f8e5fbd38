import { ref, type Ref } from 'vue'
import { formatPrice, formatYuan } from '../../../data/general/money'
import { buildBuyNowPath } from '../../../data/shop/checkout'
import { goToPage } from '../../../services/go-to-page'
import { showToast } from '../../../shell/overlays'
import type { Buying } from '../useBuying'
import type { Variants } from './useVariants'

interface Shown {
  productId: string
  name: Readonly<Ref<string>>
  pictures: Readonly<Ref<string[]>>
}

/**
 * The sheet on which a variant is chosen, and what follows. It closes once that has worked: after a failure, or a
 * sign-in in between, nobody chooses again.
 */
export function usePurchase({ productId, name, pictures }: Shown, variants: Variants, { run, putIntoCart }: Buying) {
  const { currentSku, stock, purchaseQuantity, selectedSpecText } = variants
  const isSpecOpen = ref(false)

  const openSpecModal = () => void (isSpecOpen.value = true)
  function closeSpecModal() {
    isSpecOpen.value = false
    purchaseQuantity.value = 1
  }

  /** False when what is chosen can't be had. */
  function checkChoice(missing: string): boolean {
    const isThere = !!currentSku.value
    const isEnough = purchaseQuantity.value <= stock.value
    if (!isThere) showToast({ title: missing, duration: 2000 })
    else if (!isEnough) showToast({ title: `库存不足，最多购买${stock.value}件` })
    return isThere && isEnough
  }

  async function confirmAddToCart() {
    if (!checkChoice('商品规格信息缺失')) return
    await run('add', async () => {
      if (await putIntoCart(currentSku.value!, purchaseQuantity.value)) closeSpecModal()
    })
  }

  async function confirmBuyNow() {
    if (!checkChoice('请先选择商品规格')) return
    await run('buy', async () => {
      const { id: skuId, price } = currentSku.value!
      const quantity = purchaseQuantity.value
      const order = buildBuyNowPath({
        productId,
        skuId,
        name: name.value,
        spec: selectedSpecText.value,
        price: formatPrice(price),
        quantity,
        image: pictures.value[0] ?? '/static/cat/1.png',
        totalPrice: formatYuan(price * quantity),
      })
      if (await goToPage(order)) closeSpecModal()
    })
  }

  return { isSpecOpen, openSpecModal, closeSpecModal, confirmAddToCart, confirmBuyNow }
}
