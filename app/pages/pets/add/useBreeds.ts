import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { getPetCategoryPage, getPetVarietyPage, type CategoryRecord, type VarietyRecord } from '../../../data/pet'
import { succeeded } from '../../../services/reply'

interface Shelf {
  /** The first hundred; `total` may be more. */
  breeds: VarietyRecord[]
  total: number
  isLoading: boolean
}

const letters = (text = '') => text.replace(/[^a-z\u4e00-\u9fa5]/gi, '').toLowerCase()

/** Whether a breed has the typed word in one of its names, also in pinyin. */
const isCalled = (word: string, { name, alias, aliasName, otherName, enName, py, pinyin }: VarietyRecord) =>
  [name, alias, aliasName, otherName, enName, py, pinyin].some((one) => letters(one).includes(word))

/** All breeds of animals or of plants by category, and the one that the user chooses. */
export function useBreeds(spaceTemplateId: () => number | undefined) {
  const type = ref<CategoryRecord['type']>(1)
  const keyword = ref('')
  const category = shallowRef<CategoryRecord>()
  const breed = shallowRef<VarietyRecord>()
  const opened = reactive(new Set<number>())
  const shelves = reactive(new Map<number, Shelf>())

  const categories = useRecord(
    () => getPetCategoryPage({ pageNo: 1, pageSize: 100, type: type.value, spaceTemplateId: spaceTemplateId() }),
    { choice: () => [type.value, spaceTemplateId()], failed: '加载分类失败' },
  )
  const listed = computed(() => (categories.isKnown.value && categories.data.value?.list) || [])

  /** Asks once; what did not come is asked for again. */
  async function fill({ id }: CategoryRecord) {
    const shelf = shelves.get(id)
    if (shelf?.isLoading || shelf?.breeds.length) return
    shelves.set(id, { breeds: [], total: 0, isLoading: true })
    const reply = await getPetVarietyPage({ pageNo: 1, pageSize: 100, catatoryId: id, isAllStatus: true }).catch(
      () => null,
    )
    const { list = [], total = list.length } = (succeeded(reply) && reply.data) || {}
    shelves.set(id, { breeds: list, total, isLoading: false })
  }
  watch([listed, () => !keyword.value], ([all]) => void all.forEach(fill))

  const groups = computed(() => {
    const all = listed.value.map((one) => {
      const { breeds, total, isLoading } = shelves.get(one.id) ?? { breeds: [], total: 0, isLoading: true }
      return { category: one, breeds, total, isLoading }
    })
    if (!keyword.value) return all
    const word = letters(keyword.value)
    return all
      .map((group) => ({ ...group, breeds: word ? group.breeds.filter((one) => isCalled(word, one)) : [] }))
      .filter(({ breeds }) => breeds.length)
      .map((group) => ({ ...group, total: group.breeds.length }))
      .sort((a, b) => a.category.id - b.category.id)
  })
  const isSearching = computed(() => !!keyword.value && listed.value.some(({ id }) => shelves.get(id)?.isLoading))

  function toggle(one: CategoryRecord) {
    if (!opened.delete(one.id)) {
      opened.add(one.id)
      void fill(one)
    }
  }
  function choose(itsCategory: CategoryRecord, one: VarietyRecord) {
    category.value = itsCategory
    breed.value = one
  }
  // A cat that nobody sees any more is no plant.
  watch(type, () => (category.value = breed.value = undefined))

  return { type, keyword, category, breed, categories, groups, isSearching, opened, toggle, choose }
}
export type Breeds = ReturnType<typeof useBreeds>
