import { computed, reactive, ref, watch } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { isBreedMatch } from '../../../data/pets/breed'
import { getPetCategoryPage, getPetVarietyPage, type CategoryRecord, type VarietyRecord } from '../../../data/pets/pet'
import { hasSucceeded } from '../../../services/reply'
import { createResponseCache } from '../../../services/response-cache'
import type { PetDraft } from './pet-draft'

interface Shelf {
  /** Those that have come so far, of `total`. */
  breeds: VarietyRecord[]
  total: number
  isLoading: boolean
  /** The last ones did not come. */
  hasFailed: boolean
}
const PAGE = 100

/** All breeds of animals or of plants by category, and the one that the user chooses. */
export function useBreeds(draft: PetDraft, spaceTemplateId?: number) {
  const keyword = ref('')
  /** Categories that the user has opened; and folded, among those in which a search has found something. */
  const opened = reactive(new Set(draft.category ? [draft.category.id] : []))
  const folded = reactive(new Set<number>())
  const shelves = reactive(new Map<number, Shelf>())

  const categories = useRecord(
    () => getPetCategoryPage({ pageNo: 1, pageSize: 100, type: draft.type, spaceTemplateId }),
    {
      dependsOn: () => draft.type,
      cache: createResponseCache(() => `pet_categories_${draft.type}_${spaceTemplateId ?? ''}`),
      failed: '加载分类失败',
    },
  )
  const listed = computed(() => (categories.isKnown.value && categories.data.value?.list) || [])

  /** Brings a category's next breeds. A search wants them all. */
  async function load({ id }: CategoryRecord) {
    const shelf = shelves.get(id) ?? { breeds: [], total: 0, isLoading: false, hasFailed: false }
    if (shelf.isLoading || (shelf.breeds.length && shelf.breeds.length >= shelf.total)) return
    let { breeds, total } = shelf
    let isMore: boolean
    let hasFailed: boolean
    do {
      shelves.set(id, { breeds, total, isLoading: true, hasFailed: false })
      const page = { pageNo: Math.floor(breeds.length / PAGE) + 1, pageSize: PAGE }
      const reply = await getPetVarietyPage({ ...page, catatoryId: id, isAllStatus: true }).catch(() => null)
      hasFailed = !hasSucceeded(reply)
      const list = (!hasFailed && reply?.data?.list) || []
      breeds = [...breeds, ...list]
      if (list.length) total = reply?.data?.total ?? breeds.length
      isMore = list.length === PAGE && breeds.length < total
    } while (isMore && keyword.value)
    shelves.set(id, { breeds, total, isLoading: false, hasFailed })
  }
  watch([listed, () => !keyword.value], ([all, isWhole]) => {
    for (const one of all) if (!isWhole || !shelves.get(one.id)?.breeds.length) void load(one)
  })

  const groups = computed(() => {
    const all = listed.value.map((one) => {
      const shelf = shelves.get(one.id) ?? { breeds: [], total: 0, isLoading: true, hasFailed: false }
      return { category: one, ...shelf, isOpen: opened.has(one.id) }
    })
    if (!keyword.value) return all
    return all
      .map((group) => ({ ...group, breeds: group.breeds.filter((one) => isBreedMatch(keyword.value, one)) }))
      .filter(({ breeds }) => breeds.length)
      .map((group) => ({ ...group, total: group.breeds.length, isOpen: !folded.has(group.category.id) }))
      .sort((a, b) => a.category.id - b.category.id)
  })
  const isSearching = computed(() => !!keyword.value && listed.value.some(({ id }) => shelves.get(id)?.isLoading))

  function toggle(one: CategoryRecord) {
    const turned = keyword.value ? folded : opened
    if (!turned.delete(one.id)) turned.add(one.id)
    if (!shelves.get(one.id)?.breeds.length) void load(one)
  }
  watch(keyword, () => folded.clear())
  function choose(category: CategoryRecord, breed: VarietyRecord) {
    // Another category asks other questions.
    if (category.id !== draft.category?.id) draft.answers = null
    Object.assign(draft, { category, breed })
    opened.add(category.id)
  }
  // A cat that nobody sees any more is no plant.
  watch(
    () => draft.type,
    () => Object.assign(draft, { category: null, breed: null, answers: null }),
  )

  return { keyword, categories, groups, isSearching, toggle, load, choose }
}
export type Breeds = ReturnType<typeof useBreeds>
