import { computed, ref, watch, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { listFormFields, type PetRecord } from '../../data/pets/pet'
import { normaliseFields, readFields, serialiseFields, type PetField } from '../../data/pets/pet-fields'

export type PetAnswers = NonNullable<PetRecord['fields']>

/**
 * What a category asks of its pets, with the answers. `written` holds what the user has changed of them, as part of a
 * draft; null: nothing. `stored` are those that the pet has already.
 */
export function usePetForm(
  categoryId: () => number | undefined,
  written: Ref<PetAnswers | null>,
  stored: () => PetRecord['fields'] = () => undefined,
) {
  const fields = ref<PetField[]>([])
  const answers = computed(
    (): PetAnswers => (fields.value.length ? serialiseFields(fields.value) : (written.value ?? stored())) ?? {},
  )
  /** For `LoadedContent`. */
  const definitions = useRecord(() => listFormFields(categoryId()!), { choice: categoryId })

  let before = ''
  function fill(values: PetRecord['fields']) {
    fields.value = normaliseFields(definitions.data.value!)
    readFields(fields.value, values)
  }
  watch(
    () => definitions.isKnown.value && categoryId(),
    (known) => {
      if (!known) return void (fields.value = [])
      fill(stored())
      before = JSON.stringify(answers.value)
      if (written.value) fill(written.value)
    },
  )
  watch(answers, (now) => {
    if (fields.value.length) written.value = JSON.stringify(now) === before ? null : now
  })

  // Nothing of a pet lies in the future, as the backend counts days.
  const latestDate = new Date().toISOString().slice(0, 10)
  return { fields, definitions, answers, latestDate }
}
