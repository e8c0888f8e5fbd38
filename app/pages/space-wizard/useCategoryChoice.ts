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

/** Emojis for categories without a picture. The first match counts, so 龙猫 (chinchilla) comes before 猫 (cat). */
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

/** Lets the user select the category of pets or plants for a space. */
export function useCategoryChoice() {
  const kinds = shallowRef(KINDS)
  const kind = ref<SpaceKind>(1)
  const category = shallowRef<CategoryRecord | null>(null)

  /** Categories that are already loaded, by kind. They hardly ever change, so they are requested only once. */
  const cachedReplies = new Map<SpaceKind, ApiResponse<PageResult<CategoryRecord>>>()
  const getSelectedKind = () => kind.value
  async function listCategories() {
    const type = getSelectedKind()
    const reply = cachedReplies.get(type) ?? (await getPetCategoryPage({ pageNo: 1, pageSize: 100, type }))
    if (hasSucceeded(reply) && reply.data?.list?.length) cachedReplies.set(type, reply)
    return reply
  }
  const categories = useRecord(listCategories, {
    getRecordKey: getSelectedKind,
    cache: createResponseCache(() => `pet_categories_${kind.value}_`),
    failed: '加载分类失败',
  })

  /** Id of the category that is selected as soon as the list is loaded, unless the user has already selected one. */
  const preselectedId = ref<number>()
  function preselectLoadedCategory(): void {
    category.value ??= categories.data.value?.list?.find(({ id }) => id === preselectedId.value) ?? null
  }
  watch([categories.data, preselectedId], preselectLoadedCategory)

  async function loadSpaceKinds(): Promise<void> {
    const items = await $getDict('znjh_pet_catatory')
    if (items.length) kinds.value = items.map(({ value, label }) => ({ key: Number(value) as SpaceKind, label }))
  }
  onLoad(loadSpaceKinds)

  return { kinds, kind, categories, category, preselectCategory: (id: number) => void (preselectedId.value = id) }
}
export type CategoryChoice = ReturnType<typeof useCategoryChoice>
