import { computed, shallowRef } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import { listProducts, type ProductSorting, type ProductQuery, type SpuRecord } from '../../../data/shop/product'
import { showToast } from '../../../shell/overlays'

interface Sort {
  key: string
  name: string
  /** On the first tab. */
  short: string
  order: ProductSorting
}

/** The sorts to choose from, and the two between which a tap on "销量" changes. */
export const SORTS: Sort[] = [
  { key: 'default', name: '综合排序', short: '综合', order: {} },
  { key: 'rating', name: '评价优先', short: '评价', order: { sortField: 'rating', sortAsc: false } },
  { key: 'price_asc', name: '价格从低到高', short: '价格↑', order: { sortField: 'price', sortAsc: true } },
  { key: 'price_desc', name: '价格从高到低', short: '价格↓', order: { sortField: 'price', sortAsc: false } },
  { key: 'newest', name: '新品优先', short: '新品', order: { sortField: 'createTime', sortAsc: false } },
]
const [BY_DEFAULT] = SORTS as [Sort]
const byName = (key: string) => SORTS.find((sort) => sort.key === key)
export const BEST_SELLING: Sort = {
  key: 'sales',
  name: '销量从高到低',
  short: '综合',
  order: { sortField: 'salesCount', sortAsc: false },
}
export const LEAST_SELLING: Sort = {
  key: 'sales_asc',
  name: '销量从低到高',
  short: '综合',
  order: { sortField: 'salesCount', sortAsc: true },
}

interface PriceRange {
  key: string
  name: string
  /** Fen; both ends belong to it. */
  from: number
  to: number
}

/** Everything, below the first of some amounts in yuan, between each and the next, above the last. */
export function rangesBetween(amounts: number[]): PriceRange[] {
  const [first, last] = [amounts[0]!, amounts.at(-1)!]
  return [
    { key: 'all', name: '不限价格', from: 0, to: Infinity },
    { key: `0-${first}`, name: `¥${first}以下`, from: 0, to: first * 100 - 1 },
    ...amounts.slice(1).map((to, place) => {
      const from = amounts[place]!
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

/** What the user has chosen above the list. */
export interface Choice {
  sort: Sort
  price: PriceRange
  chips: string[]
}

/** In each group with a chosen chip, one of them must be named in what is known of the product. */
function isWanted({ price, name, introduction = '', keywords = [] }: SpuRecord, choice: Choice, groups: ChipGroup[]) {
  if (price < choice.price.from || price > choice.price.to) return false
  const known = [name, introduction, ...keywords].join('\n')
  return groups.every(({ chips }) => {
    const chosen = chips.filter((chip) => choice.chips.includes(chip))
    return !chosen.length || chosen.some((chip) => known.includes(chip))
  })
}

interface ListOptions {
  /** Yuan, where one range of prices ends and the next begins. */
  amounts: number[]
  groups: ChipGroup[]
  firstSort?: Sort
}

/** Products as the backend finds and sorts them, narrowed on the phone by price and chips. */
export function useProducts(query: () => ProductQuery, { amounts, groups, firstSort = BY_DEFAULT }: ListOptions) {
  const ranges = rangesBetween(amounts)
  const nothingChosen: Choice = { sort: BY_DEFAULT, price: ranges[0]!, chips: [] }
  const choice = shallowRef<Choice>({ ...nothingChosen, sort: firstSort })

  const list = usePagedList<SpuRecord>((page) => listProducts(page, { ...query(), ...choice.value.sort.order }), {
    pageSize: 20,
    dependsOn: () => [query(), choice.value.sort.order],
    failed: '加载失败，请重试',
  })
  const products = computed(() => list.items.value.filter((product) => isWanted(product, choice.value, groups)))

  const choose = (changes: Partial<Choice>) => void (choice.value = { ...choice.value, ...changes })
  function chooseSort(sort: Sort) {
    choose({ sort })
    showToast({ title: sort.name, duration: 1000 })
  }
  /** The best selling first; another tap turns that round. */
  const toggleSales = () => chooseSort(choice.value.sort === BEST_SELLING ? LEAST_SELLING : BEST_SELLING)

  return { list, products, choice, choose, chooseSort, toggleSales, ranges, groups, nothingChosen }
}
export type Products = ReturnType<typeof useProducts>

/** The sort that a link asks for: "price" goes up only with the order "asc". One that is unknown sorts nothing. */
export function sortFromLink({ sort = 'comprehensive', order }: Record<string, string>): Sort {
  if (sort === 'comprehensive') return BY_DEFAULT
  if (sort === 'sales') return BEST_SELLING
  return (
    byName(sort === 'price' ? (order === 'asc' ? 'price_asc' : 'price_desc') : sort) ?? {
      key: sort,
      name: '',
      short: '综合',
      order: {},
    }
  )
}
