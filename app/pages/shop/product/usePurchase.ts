import { ref, type Ref } from 'vue'
import { formatPrice, formatYuan } from '../../../data/general/money'
import { buildBuyNowPath } from '../../../data/shop/checkout'
import { goToPage } from '../../../services/go-to-page'
import { showToast } from '../../../shell/overlays'
import type { Buying } from '../useBuying'
import type { Variants } from './useVariants'

interface ShownProduct {
  productId: string
  name: Readonly<Ref<string>>
  pictures: Readonly<Ref<string[]>>
}

/**
 * Opens the sheet where the user selects a variant, and then buys it or adds it to the cart. The sheet only closes when
 * that has succeeded. So the user doesn't have to select the variant again after an error or a sign-in.
 */
export function usePurchase(
  { productId, name, pictures }: ShownProduct,
  variants: Variants,
  { runIfSignedIn, addVariantToCart }: Buying,
) {
  const { currentSku, stock, purchaseQuantity, selectedSpecText } = variants
  const isSpecOpen = ref(false)

  const openSpecModal = () => void (isSpecOpen.value = true)
  function closeSpecModal() {
    isSpecOpen.value = false
    purchaseQuantity.value = 1
  }

  /**
   * Returns whether the selected variant exists and enough pieces are in stock. If not, shows the reason in a toast.
   */
  function ensureVariantAvailable(missingVariantText: string): boolean {
    const exists = !!currentSku.value
    const isEnough = purchaseQuantity.value <= stock.value
    if (!exists) showToast({ title: missingVariantText, duration: 2000 })
    else if (!isEnough) showToast({ title: `库存不足，最多购买${stock.value}件` })
    return exists && isEnough
  }

  async function confirmAddToCart() {
    if (!ensureVariantAvailable('商品规格信息缺失')) return
    await runIfSignedIn('add', async () => {
      if (await addVariantToCart(currentSku.value!, purchaseQuantity.value)) closeSpecModal()
    })
  }

  async function openOrderPage() {
    const { id: skuId, price } = currentSku.value!
    const quantity = purchaseQuantity.value
    const orderPath = buildBuyNowPath({
      productId,
      skuId,
      name: name.value,
      spec: selectedSpecText.value,
      price: formatPrice(price),
      quantity,
      image: pictures.value[0] ?? '/static/cat/1.png',
      totalPrice: formatYuan(price * quantity),
    })
    if (await goToPage(orderPath)) closeSpecModal()
  }
  async function confirmBuyNow() {
    if (!ensureVariantAvailable('请先选择商品规格')) return
    await runIfSignedIn('buy', openOrderPage)
  }

  return { isSpecOpen, openSpecModal, closeSpecModal, confirmAddToCart, confirmBuyNow }
}
