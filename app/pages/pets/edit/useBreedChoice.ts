import { computed, watch, type Ref } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import { useRecord } from '../../../composables/useRecord'
import { getPetCategoryPage, getPetVarietyPage, type PetRecord, type VarietyRecord } from '../../../data/pets/pet'
import type { PetChanges } from './pet-changes'

type NamedRecord = Partial<Pick<VarietyRecord, 'id' | 'name' | 'imgUrl'>>

/**
 * Lets the user choose the category and the breed of a pet. If the backend's lists don't contain the current ones, the
 * pet keeps them, but the form can't show their names.
 */
export function useBreedChoice(pet: Readonly<Ref<PetRecord | null>>, changes: PetChanges) {
  const categoryPage = useRecord(() => getPetCategoryPage({ pageNo: 1, pageSize: 100, type: pet.value!.type || 1 }))
  const getCategoryId = () => changes.catatoryId
  const pagedBreeds = usePagedList(
    (page) => getPetVarietyPage({ ...page, catatoryId: getCategoryId(), isAllStatus: true }),
    { pageSize: 100, getFilters: getCategoryId },
  )
  // Loads all pages, because the sheet shows all breeds.
  watch(pagedBreeds.items, () => void pagedBreeds.loadMore())
  function loadCategoriesAndBreeds() {
    if (!pet.value) return
    void categoryPage.refresh()
    if (changes.catatoryId) void pagedBreeds.refresh()
  }
  watch(pet, loadCategoriesAndBreeds)

  const categories = computed(() => (categoryPage.isKnown.value && categoryPage.data.value?.list) || [])
  const breeds = computed(() => (pagedBreeds.isKnown.value ? pagedBreeds.items.value : []))

  return {
    categories,
    breeds,
    // While the lists are loading, the names come from the pet's record.
    category: computed((): NamedRecord | undefined => {
      const { catatoryId: id, catatoryName: name } = (!categoryPage.isKnown.value && pet.value) || {}
      return [...categories.value, { id, name }].find((category) => category.id === changes.catatoryId)
    }),
    breed: computed((): NamedRecord | undefined => {
      const isWhole = pagedBreeds.isKnown.value && !pagedBreeds.hasMore.value
      const { varietyId: id, varietyName: name } = (!isWhole && pet.value) || {}
      return [...breeds.value, { id, name }].find((breed) => breed.id === changes.varietyId)
    }),
    chooseCategory(id: number) {
      // Clears the breed and the additional fields, because another category has other ones.
      if (id !== changes.catatoryId) Object.assign(changes, { catatoryId: id, varietyId: 0, answers: null })
    },
    chooseBreed: (id: number) => void (changes.varietyId = id),
  }
}
export type BreedChoice = ReturnType<typeof useBreedChoice>
