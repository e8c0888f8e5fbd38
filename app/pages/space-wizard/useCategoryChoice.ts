import { ref, shallowRef, watch } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { getPetCategoryPage, type CategoryRecord } from '../../data/pets/pet'
import type { SpaceKind } from '../../data/spaces/space'
import { $getDict } from '../../services/dictionary'
import { createResponseCache } from '../../services/response-cache'
import { hasSucceeded, type ApiResponse, type PageResult } from '../../services/reply'
import { onLoad } from '../../shell/page'

const KINDS: { key: SpaceKind; label: string }[] = [
  { key: 1, label: '动物' },
  { key: 2, label: '植物' },
]

/** For a category without a picture. The first word that occurs counts: a chinchilla is no cat. */
const SYMBOLS = [
  ['龙猫', '🐭'],
  ['猫', '🐱'],
  ['狗', '🐕'],
  ['兔', '🐰'],
  ['鸟', '🐦'],
  ['鱼', '🐠'],
  ['仓鼠', '🐹'],
  ['龟', '🐢'],
]
export const getCategorySymbol = (category: string): string =>
  SYMBOLS.find(([word]) => category.includes(word))?.[1] ?? '🏠'

/** For which animals or plants the space is made. */
export function useCategoryChoice() {
  const kinds = shallowRef(KINDS)
  const kind = ref<SpaceKind>(1)
  const category = shallowRef<CategoryRecord | null>(null)

  /** They hardly ever change, so each kind is asked for once. */
  const cachedReplies = new Map<SpaceKind, ApiResponse<PageResult<CategoryRecord>>>()
  async function listCategories() {
    const type = kind.value
    const reply = cachedReplies.get(type) ?? (await getPetCategoryPage({ pageNo: 1, pageSize: 100, type }))
    if (hasSucceeded(reply) && reply.data?.list?.length) cachedReplies.set(type, reply)
    return reply
  }
  const categories = useRecord(listCategories, {
    dependsOn: () => kind.value,
    cache: createResponseCache(() => `pet_categories_${kind.value}_`),
    failed: '加载分类失败',
  })

  /** One that the page was opened for is chosen as soon as it is listed, unless the user was quicker. */
  const preselectedId = ref<number>()
  watch([categories.data, preselectedId], ([page, id]) => {
    category.value ??= page?.list?.find((one) => one.id === id) ?? null
  })

  onLoad(async () => {
    const items = await $getDict('znjh_pet_catatory')
    if (items.length) kinds.value = items.map(({ value, label }) => ({ key: Number(value) as SpaceKind, label }))
  })

  return { kinds, kind, categories, category, preselectCategory: (id: number) => void (preselectedId.value = id) }
}
export type CategoryChoice = ReturnType<typeof useCategoryChoice>
