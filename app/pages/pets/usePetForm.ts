import { computed, ref, watch } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { listFormFields, type PetRecord } from '../../data/pet'
import { normaliseFields, readFields, serialiseFields, type PetField } from '../../data/pet-fields'

/**
 * What a category asks of its pets, with the answers. They last until another category is chosen; `stored` are those
 * that the pet has already.
 */
export function usePetForm(categoryId: () => number | undefined, stored: () => PetRecord['fields']) {
  const fields = ref<PetField[]>([])
  /** Those that are known already, until the questions have come. */
  const answers = computed(() => (fields.value.length ? serialiseFields(fields.value) : stored()) ?? {})
  const written = () => JSON.stringify(answers.value)
  let before = written()
  /** For `LoadedContent`. */
  const definitions = useRecord(() => listFormFields(categoryId()!), { choice: categoryId })
  watch(
    () => definitions.isKnown.value && categoryId(),
    (known) => {
      fields.value = known ? normaliseFields(definitions.data.value!) : []
      readFields(fields.value, stored())
      before = written()
    },
  )
  // Nothing of a pet lies in the future, as the backend counts days.
  const latestDate = new Date().toISOString().slice(0, 10)
  return { fields, definitions, answers, latestDate, isChanged: () => !!fields.value.length && written() !== before }
}
