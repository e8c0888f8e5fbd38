import { computed, ref, watch, type Ref } from 'vue'
import { formatVariantName, type SkuProperty, type SkuRecord, type SpuRecord } from '../../../data/shop/product'

/** One property of a product with all values that its variants have. */
interface PropertyGroup {
  propertyId: number
  propertyName: string
  values: { valueId: number; valueName: string }[]
}

/** Groups and values keep the order in which the variants first name them. */
function parseSkuProperties(skus: SkuRecord[]): PropertyGroup[] {
  const groups = new Map<number, PropertyGroup>()
  for (const { propertyId, propertyName, valueId, valueName } of skus.flatMap(({ properties }) => properties ?? [])) {
    if (!groups.has(propertyId)) groups.set(propertyId, { propertyId, propertyName, values: [] })
    const { values } = groups.get(propertyId)!
    if (!values.some((value) => value.valueId === valueId)) values.push({ valueId, valueName })
  }
  return [...groups.values()]
}

/** Ids by property. */
type Choice = Record<number, number>

const choiceOf = (properties: SkuProperty[]): Choice =>
  Object.fromEntries(properties.map(({ propertyId, valueId }) => [propertyId, valueId]))

function findSku(skus: SkuRecord[], choice: Choice): SkuRecord | undefined {
  return skus.find(
    ({ properties }) =>
      properties?.length &&
      properties.every(({ propertyId, valueId }) => String(choice[propertyId]) === String(valueId)),
  )
}

/** What may be bought at once of a variant whose stock nobody tells. */
const MOST = 999

/** Which variant of a product the user has chosen, how many, and what that costs. */
export function useVariants(product: Readonly<Ref<SpuRecord | null>>) {
  const productSkus = computed(() => product.value?.skus ?? [])
  const specProperties = computed(() => parseSkuProperties(productSkus.value))
  const selectedProperties = ref<Choice>({})
  /** The variant whose price stands on the page: none until the user has chosen a value. */
  const pricedSkuId = ref<number>()
  const purchaseQuantity = ref(1)

  // The first variant is the choice to begin with. What the user has chosen outlives a later answer.
  watch(
    productSkus,
    ([first]) => {
      if (!Object.keys(selectedProperties.value).length) selectedProperties.value = choiceOf(first?.properties ?? [])
    },
    { immediate: true },
  )

  /** None for a combination that doesn't exist. Where there is nothing to choose, the only variant is the choice. */
  const currentSku = computed(() =>
    specProperties.value.length ? findSku(productSkus.value, selectedProperties.value) : productSkus.value[0],
  )
  const stock = computed(() => currentSku.value?.stock ?? MOST)

  const price = computed(
    () => productSkus.value.find(({ id }) => id === pricedSkuId.value)?.price ?? product.value?.price ?? 0,
  )
  const currentSkuPrice = computed(() => currentSku.value?.price || price.value)

  function selectPropertyValue(propertyId: number, valueId: number) {
    selectedProperties.value = { ...selectedProperties.value, [propertyId]: valueId }
    if (currentSku.value) pricedSkuId.value = currentSku.value.id
  }

  watch(stock, (most) => (purchaseQuantity.value = Math.max(1, Math.min(purchaseQuantity.value, most))))

  /** "500g 小粒 ×1", whatever the quantity. */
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
    /** Asked on the page. */
    price,
    /** Asked on the sheet. */
    currentSkuPrice,
    selectedSpecText,
  }
}
export type Variants = ReturnType<typeof useVariants>
