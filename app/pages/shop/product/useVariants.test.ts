import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import type { SkuRecord, SpuRecord } from '../../../data/shop/product'
import { useVariants } from './useVariants'

const NAMES: Record<number, string> = { 11: '500g', 12: '1kg', 21: '小粒', 22: '大粒' }
const sku = (id: number, price: number, stock: number, ...values: number[]): SkuRecord => ({
  id,
  price,
  stock,
  properties: values.map((valueId) => ({
    propertyId: Math.floor(valueId / 10),
    propertyName: valueId < 20 ? '净含量' : '颗粒',
    valueId,
    valueName: NAMES[valueId]!,
  })),
})
const product = (...skus: SkuRecord[]) => ref<SpuRecord | null>({ price: 6588, skus } as SpuRecord)

test('selects values one by one, and uses the price and stock of the variant that has them all', async () => {
  const variants = useVariants(product(sku(1, 6000, 9, 11, 21), sku(2, 7000, 2, 11, 22), sku(3, 9900, 5, 12, 22)))
  const { selectPropertyValue, currentSku, price, currentSkuPrice, purchaseQuantity, selectedSpecText } = variants
  const getState = () => [currentSku.value?.id, price.value, currentSkuPrice.value, selectedSpecText.value]

  expect(getState()).toEqual([1, 6588, 6000, '500g 小粒 ×1'])
  selectPropertyValue(1, 12)
  expect(getState()).toEqual([undefined, 6588, 6588, '请选择规格'])
  selectPropertyValue(2, 22)
  expect(getState()).toEqual([3, 9900, 9900, '1kg 大粒 ×1'])
  purchaseQuantity.value = 5
  selectPropertyValue(1, 11)
  await nextTick()
  expect([...getState(), purchaseQuantity.value]).toEqual([2, 7000, 7000, '500g 大粒 ×1', 2])
})

test('selects the only variant of a product, and keeps the selection when the product is loaded again', () => {
  expect(useVariants(product({ id: 5, price: 990, properties: null })).currentSku.value?.id).toBe(5)

  const record = product(sku(1, 6000, 9, 11), sku(2, 7000, 2, 12))
  const { selectPropertyValue, currentSku } = useVariants(record)
  selectPropertyValue(1, 12)
  record.value = { ...record.value!, skus: [sku(1, 6000, 9, 11), sku(2, 7500, 1, 12)] }
  expect(currentSku.value).toMatchObject({ id: 2, price: 7500 })
})
