import { computed, watch, type Ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { getPetCategoryPage, getPetVarietyPage, type PetRecord } from '../../../data/pet'

const FIRST = { pageNo: 1, pageSize: 100 }

/** Which animal or plant a pet is. One that is missing in the lists keeps its ids, though it cannot be shown. */
export function usePetKind(pet: Readonly<Ref<PetRecord | null>>, ids: { catatoryId: number; varietyId: number }) {
  const categoryPage = useRecord(() => getPetCategoryPage({ ...FIRST, type: pet.value!.type || 1 }))
  const varietyPage = useRecord(() => getPetVarietyPage({ ...FIRST, catatoryId: ids.catatoryId, isAllStatus: true }), {
    choice: () => ids.catatoryId,
  })
  watch(pet, (known) => {
    if (!known) return
    void categoryPage.refresh()
    if (ids.catatoryId) void varietyPage.refresh()
  })

  const categories = computed(() => (categoryPage.isKnown.value && categoryPage.data.value?.list) || [])
  const varieties = computed(() => (varietyPage.isKnown.value && varietyPage.data.value?.list) || [])

  return {
    categories,
    varieties,
    category: computed(() => categories.value.find(({ id }) => id === ids.catatoryId)),
    variety: computed(() => varieties.value.find(({ id }) => id === ids.varietyId)),
    chooseCategory(id: number) {
      if (id !== ids.catatoryId) Object.assign(ids, { catatoryId: id, varietyId: 0 })
    },
    chooseVariety: (id: number) => void (ids.varietyId = id),
  }
}
export type PetKind = ReturnType<typeof usePetKind>
