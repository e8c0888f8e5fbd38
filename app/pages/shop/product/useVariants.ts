import { computed, ref, watch, type Ref } from 'vue'
import { formatVariantName, type SkuProperty, type SkuRecord, type SpuRecord } from '../../../data/shop/product'

/** A property of a product, such as its size, with the values of all variants. */
interface PropertyGroup {
  propertyId: number
  propertyName: string
  values: { valueId: number; valueName: string }[]
}

/** Lists the properties of all variants. Properties and values are in the order in which the variants contain them. */
function parseSkuProperties(skus: SkuRecord[]): PropertyGroup[] {
  const groups = new Map<number, PropertyGroup>()
  for (const { propertyId, propertyName, valueId, valueName } of skus.flatMap(({ properties }) => properties ?? [])) {
    if (!groups.has(propertyId)) groups.set(propertyId, { propertyId, propertyName, values: [] })
    const { values } = groups.get(propertyId)!
    if (!values.some((value) => value.valueId === valueId)) values.push({ valueId, valueName })
  }
  return [...groups.values()]
}

/** The id of the selected value for each property id. */
type SelectedValues = Record<number, number>

const toSelectedValues = (properties: SkuProperty[]): SelectedValues =>
  Object.fromEntries(properties.map(({ propertyId, valueId }) => [propertyId, valueId]))

function findSku(skus: SkuRecord[], selectedValues: SelectedValues): SkuRecord | undefined {
  return skus.find(
    ({ properties }) =>
      properties?.length &&
      properties.every(({ propertyId, valueId }) => String(selectedValues[propertyId]) === String(valueId)),
  )
}

/** The maximum quantity for a variant whose stock is unknown. */
const MAX_QUANTITY = 999

/** Provides the variant of a product that the user has selected, its quantity and its price. */
export function useVariants(product: Readonly<Ref<SpuRecord | null>>) {
  const productSkus = computed(() => product.value?.skus ?? [])
  const specProperties = computed(() => parseSkuProperties(productSkus.value))
  const selectedProperties = ref<SelectedValues>({})
  /**
   * Id of the variant whose price the page shows. Undefined until the user has selected a value. Until then, the page
   * shows the general price of the product.
   */
  const pricedSkuId = ref<number>()
  const purchaseQuantity = ref(1)

  // Select the first variant when the product is loaded. When it is loaded again, keep the user's selection.
  watch(
    productSkus,
    ([firstVariant]) => {
      if (!Object.keys(selectedProperties.value).length)
        selectedProperties.value = toSelectedValues(firstVariant?.properties ?? [])
    },
    { immediate: true },
  )

  /**
   * The selected variant. Undefined if no variant has this combination of values. If the product has no properties to
   * select, this is its only variant.
   */
  const currentSku = computed(() =>
    specProperties.value.length ? findSku(productSkus.value, selectedProperties.value) : productSkus.value[0],
  )
  const stock = computed(() => currentSku.value?.stock ?? MAX_QUANTITY)

  const price = computed(
    () => productSkus.value.find(({ id }) => id === pricedSkuId.value)?.price ?? product.value?.price ?? 0,
  )
  const currentSkuPrice = computed(() => currentSku.value?.price || price.value)

  function selectPropertyValue(propertyId: number, valueId: number) {
    selectedProperties.value = { ...selectedProperties.value, [propertyId]: valueId }
    if (currentSku.value) pricedSkuId.value = currentSku.value.id
  }

  watch(stock, (maxQuantity) => (purchaseQuantity.value = Math.max(1, Math.min(purchaseQuantity.value, maxQuantity))))

  /** The name of the selected variant, such as "500g 小粒 ×1". It always ends with "×1", whatever the quantity is. */
  const selectedSpecText = computed(() => {
    if (!currentSku.value) return '请选择规格'
    const variant = formatVariantName(currentSku.value)
    return variant ? `${variant} ×1` : '默认规格'
  })

  return {
    specProperties,
    selectedProperties,
    selectPropertyValue,
    currentSku,
    stock,
    purchaseQuantity,
    /** The price on the product page, in fen. */
    price,
    /** The price on the sheet where the user selects a variant, in fen. */
    currentSkuPrice,
    selectedSpecText,
  }
}
export type Variants = ReturnType<typeof useVariants>
