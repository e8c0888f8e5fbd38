import { computed, reactive, ref, watch } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { isBreedMatch } from '../../../data/pets/breed'
import { getPetCategoryPage, getPetVarietyPage, type CategoryRecord, type VarietyRecord } from '../../../data/pets/pet'
import { hasSucceeded } from '../../../services/reply'
import { createResponseCache } from '../../../services/response-cache'
import type { PetDraft } from './pet-draft'

/** The breeds of one category, as far as they are loaded. */
interface CategoryBreeds {
  breeds: VarietyRecord[]
  /** The number of breeds that the category has, including those that are not loaded yet. */
  total: number
  isLoading: boolean
  /** Whether the last request has failed. */
  hasFailed: boolean
}
const PAGE_SIZE = 100

/**
 * Loads the breeds of animals or plants by category. The user can search them and select one, which is stored in the
 * draft.
 */
export function useBreedList(draft: PetDraft, spaceTemplateId?: number) {
  const keyword = ref('')
  /** The ids of categories that the user has unfolded. */
  const openCategories = reactive(new Set(draft.category ? [draft.category.id] : []))
  /** The ids of categories that the user has folded during a search. At its start, all categories are unfolded. */
  const collapsedCategories = reactive(new Set<number>())
  const breedsByCategory = reactive(new Map<number, CategoryBreeds>())

  const getSelectedType = () => draft.type
  const categories = useRecord(
    () => getPetCategoryPage({ pageNo: 1, pageSize: 100, type: draft.type, spaceTemplateId }),
    {
      getRecordKey: getSelectedType,
      cache: createResponseCache(() => `pet_categories_${draft.type}_${spaceTemplateId ?? ''}`),
      failed: '加载分类失败',
    },
  )
  const categoryList = computed(() => (categories.isKnown.value && categories.data.value?.list) || [])

  /** Loads the next breeds of a category. During a search, loads all of them. */
  async function loadBreeds({ id }: CategoryRecord) {
    const loadedBreeds = breedsByCategory.get(id) ?? { breeds: [], total: 0, isLoading: false, hasFailed: false }
    if (loadedBreeds.isLoading || (loadedBreeds.breeds.length && loadedBreeds.breeds.length >= loadedBreeds.total))
      return
    let { breeds, total } = loadedBreeds
    let hasMore: boolean
    let hasFailed: boolean
    do {
      breedsByCategory.set(id, { breeds, total, isLoading: true, hasFailed: false })
      const page = { pageNo: Math.floor(breeds.length / PAGE_SIZE) + 1, pageSize: PAGE_SIZE }
      const reply = await getPetVarietyPage({ ...page, catatoryId: id, isAllStatus: true }).catch(() => null)
      hasFailed = !hasSucceeded(reply)
      const list = (!hasFailed && reply?.data?.list) || []
      breeds = [...breeds, ...list]
      if (list.length) total = reply?.data?.total ?? breeds.length
      hasMore = list.length === PAGE_SIZE && breeds.length < total
    } while (hasMore && keyword.value)
    breedsByCategory.set(id, { breeds, total, isLoading: false, hasFailed })
  }
  /** Loads the first breeds of each category. During a search, loads all breeds. */
  function loadMissingBreeds() {
    for (const category of categoryList.value)
      if (keyword.value || !breedsByCategory.get(category.id)?.breeds.length) void loadBreeds(category)
  }
  watch([categoryList, () => !keyword.value], loadMissingBreeds)

  /** The categories with their breeds. During a search, only those with matching breeds. */
  const groups = computed(() => {
    const allGroups = categoryList.value.map((category) => {
      const loadedBreeds = breedsByCategory.get(category.id) ?? {
        breeds: [],
        total: 0,
        isLoading: true,
        hasFailed: false,
      }
      return { category, ...loadedBreeds, isOpen: openCategories.has(category.id) }
    })
    if (!keyword.value) return allGroups
    return allGroups
      .map((group) => ({ ...group, breeds: group.breeds.filter((breed) => isBreedMatch(keyword.value, breed)) }))
      .filter(({ breeds }) => breeds.length)
      .map((group) => ({ ...group, total: group.breeds.length, isOpen: !collapsedCategories.has(group.category.id) }))
      .sort((a, b) => a.category.id - b.category.id)
  })
  const isSearching = computed(
    () => !!keyword.value && categoryList.value.some(({ id }) => breedsByCategory.get(id)?.isLoading),
  )

  /** Folds or unfolds a category. */
  function toggleCategory(category: CategoryRecord) {
    const changedSet = keyword.value ? collapsedCategories : openCategories
    if (!changedSet.delete(category.id)) changedSet.add(category.id)
    if (!breedsByCategory.get(category.id)?.breeds.length) void loadBreeds(category)
  }
  watch(keyword, () => collapsedCategories.clear())
  function selectBreed(category: CategoryRecord, breed: VarietyRecord) {
    // Clears the additional fields, because another category has other ones.
    if (category.id !== draft.category?.id) draft.answers = null
    Object.assign(draft, { category, breed })
    openCategories.add(category.id)
  }
  const clearCategoryAndBreed = () => Object.assign(draft, { category: null, breed: null, answers: null })
  // Runs when the user changes from animals to plants or back.
  watch(getSelectedType, clearCategoryAndBreed)

  return { keyword, categories, groups, isSearching, toggleCategory, loadBreeds, selectBreed }
}
export type BreedList = ReturnType<typeof useBreedList>
