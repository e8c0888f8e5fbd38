import { computed, watch, type Ref } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import { useRecord } from '../../../composables/useRecord'
import { getPetCategoryPage, getPetVarietyPage, type PetRecord, type VarietyRecord } from '../../../data/pets/pet'
import type { PetChanges } from './pet-changes'

type Named = Partial<Pick<VarietyRecord, 'id' | 'name' | 'imgUrl'>>

/** Which animal or plant a pet is. One that is missing in the lists keeps its ids, though it cannot be shown. */
export function usePetKind(pet: Readonly<Ref<PetRecord | null>>, ids: PetChanges) {
  const categoryPage = useRecord(() => getPetCategoryPage({ pageNo: 1, pageSize: 100, type: pet.value!.type || 1 }))
  const breeds = usePagedList((page) => getPetVarietyPage({ ...page, catatoryId: ids.catatoryId, isAllStatus: true }), {
    pageSize: 100,
    dependsOn: () => ids.catatoryId,
  })
  // The sheet offers all of them.
  watch(breeds.items, () => void breeds.loadMore())
  watch(pet, (known) => {
    if (!known) return
    void categoryPage.refresh()
    if (ids.catatoryId) void breeds.refresh()
  })

  const categories = computed(() => (categoryPage.isKnown.value && categoryPage.data.value?.list) || [])
  const varieties = computed(() => (breeds.isKnown.value ? breeds.items.value : []))

  return {
    categories,
    varieties,
    // Until the lists have come whole, the pet itself says what it is.
    category: computed((): Named | undefined => {
      const { catatoryId: id, catatoryName: name } = (!categoryPage.isKnown.value && pet.value) || {}
      return [...categories.value, { id, name }].find((one) => one.id === ids.catatoryId)
    }),
    variety: computed((): Named | undefined => {
      const isWhole = breeds.isKnown.value && !breeds.hasMore.value
      const { varietyId: id, varietyName: name } = (!isWhole && pet.value) || {}
      return [...varieties.value, { id, name }].find((one) => one.id === ids.varietyId)
    }),
    chooseCategory(id: number) {
      // Another category asks other questions.
      if (id !== ids.catatoryId) Object.assign(ids, { catatoryId: id, varietyId: 0, answers: null })
    },
    chooseVariety: (id: number) => void (ids.varietyId = id),
  }
}
export type PetKind = ReturnType<typeof usePetKind>
