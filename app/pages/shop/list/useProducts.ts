import { computed, shallowRef } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import { listProducts, type ProductSorting, type ProductQuery, type SpuRecord } from '../../../data/shop/product'
import { showToast } from '../../../shell/overlays'

interface Sort {
  key: string
  name: string
  /** Short name for the button that opens the sort options. */
  shortName: string
  order: ProductSorting
}

/** The sort options in the list. Sorting by sales is not one of them, because it has its own button. */
export const SORTS: Sort[] = [
  { key: 'default', name: '综合排序', shortName: '综合', order: {} },
  { key: 'rating', name: '评价优先', shortName: '评价', order: { sortField: 'rating', sortAsc: false } },
  { key: 'price_asc', name: '价格从低到高', shortName: '价格↑', order: { sortField: 'price', sortAsc: true } },
  { key: 'price_desc', name: '价格从高到低', shortName: '价格↓', order: { sortField: 'price', sortAsc: false } },
  { key: 'newest', name: '新品优先', shortName: '新品', order: { sortField: 'createTime', sortAsc: false } },
]
const [DEFAULT_SORT] = SORTS as [Sort]
const findSort = (key: string) => SORTS.find((sort) => sort.key === key)
export const BEST_SELLING: Sort = {
  key: 'sales',
  name: '销量从高到低',
  shortName: '综合',
  order: { sortField: 'salesCount', sortAsc: false },
}
const LEAST_SELLING: Sort = {
  key: 'sales_asc',
  name: '销量从低到高',
  shortName: '综合',
  order: { sortField: 'salesCount', sortAsc: true },
}

interface PriceRange {
  key: string
  name: string
  /** Prices in fen. The range includes both `from` and `to`. */
  from: number
  to: number
}

/**
 * Creates price ranges from limits in yuan. The first range contains all prices, the second one those below the first
 * limit. Then follow the ranges between the limits, and the one above the last limit.
 */
export function createPriceRanges(limits: number[]): PriceRange[] {
  const [first, last] = [limits[0]!, limits.at(-1)!]
  return [
    { key: 'all', name: '不限价格', from: 0, to: Infinity },
    { key: `0-${first}`, name: `¥${first}以下`, from: 0, to: first * 100 - 1 },
    ...limits.slice(1).map((to, index) => {
      const from = limits[index]!
      return { key: `${from}-${to}`, name: `¥${from}-${to}`, from: from * 100, to: to * 100 }
    }),
    { key: `${last}+`, name: `¥${last}以上`, from: last * 100 + 1, to: Infinity },
  ]
}

interface ChipGroup {
  name: string
  chips: string[]
}
export const BRANDS: ChipGroup = { name: '品牌', chips: ['青沅', '爪印食堂', '绒绒社', '窗台绿', '慢屋', 'Tessivo'] }

/** The sorting, price range and filter texts that the user has selected above a list of products. */
export interface ProductFilters {
  sort: Sort
  price: PriceRange
  chips: string[]
}

export const isSortedBySales = ({ sort }: ProductFilters): boolean => sort === BEST_SELLING || sort === LEAST_SELLING

/**
 * Whether a product matches the filters. If the user has selected chips in a group, the name, description or keywords
 * of the product must contain one of them.
 */
function matchesFilters(
  { price, name, introduction = '', keywords = [] }: SpuRecord,
  filters: ProductFilters,
  chipGroups: ChipGroup[],
) {
  if (price < filters.price.from || price > filters.price.to) return false
  const productText = [name, introduction, ...keywords].join('\n')
  return chipGroups.every(({ chips }) => {
    const selectedChips = chips.filter((chip) => filters.chips.includes(chip))
    return !selectedChips.length || selectedChips.some((chip) => productText.includes(chip))
  })
}

interface ListOptions {
  /** The limits between the price ranges, in yuan. */
  priceLimits: number[]
  chipGroups: ChipGroup[]
  initialSort?: Sort
}

/**
 * Loads a list of products. The backend searches and sorts them. The phone filters them by price and by the selected
 * chips.
 */
export function useProducts(
  getQuery: () => ProductQuery,
  { priceLimits, chipGroups, initialSort = DEFAULT_SORT }: ListOptions,
) {
  const priceRanges = createPriceRanges(priceLimits)
  const defaultFilters: ProductFilters = { sort: DEFAULT_SORT, price: priceRanges[0]!, chips: [] }
  const filters = shallowRef<ProductFilters>({ ...defaultFilters, sort: initialSort })

  const list = usePagedList<SpuRecord>((page) => listProducts(page, { ...getQuery(), ...filters.value.sort.order }), {
    pageSize: 20,
    getFilters: () => [getQuery(), filters.value.sort.order],
    failed: '加载失败，请重试',
  })
  const visibleProducts = computed(() =>
    list.items.value.filter((product) => matchesFilters(product, filters.value, chipGroups)),
  )

  const changeFilters = (changes: Partial<ProductFilters>) => void (filters.value = { ...filters.value, ...changes })
  function changeSort(sort: Sort) {
    changeFilters({ sort })
    showToast({ title: sort.name, duration: 1000 })
  }
  /** Sorts by sales, with the best-selling products first. If they are already first, reverses the order. */
  const toggleSalesSort = () => changeSort(filters.value.sort === BEST_SELLING ? LEAST_SELLING : BEST_SELLING)

  return {
    list,
    visibleProducts,
    filters,
    changeFilters,
    changeSort,
    toggleSalesSort,
    priceRanges,
    chipGroups,
    defaultFilters,
  }
}
export type ProductList = ReturnType<typeof useProducts>

/**
 * Returns the sorting that the query of a page asks for. With `sort=price`, the highest price comes first unless
 * `order` is "asc". For an unknown name, the products are not sorted.
 */
export function getSortFromQuery({ sort = 'comprehensive', order }: Record<string, string>): Sort {
  if (sort === 'comprehensive') return DEFAULT_SORT
  if (sort === 'sales') return BEST_SELLING
  if (sort === 'price') return findSort(order === 'asc' ? 'price_asc' : 'price_desc')!
  return findSort(sort) ?? { key: sort, name: '', shortName: '综合', order: {} }
}
