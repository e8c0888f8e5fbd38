import { ref, watch, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { formatDate } from '../../data/general/time-labels'
import { listFormFields, type PetRecord } from '../../data/pets/pet'
import { normaliseField, normaliseFields, fillFields, serialiseFields, type PetField } from '../../data/pets/pet-fields'
import { createResponseCache } from '../../services/response-cache'

export type PetAnswers = NonNullable<PetRecord['fields']>

/** What has become of the answers, by field; an empty text where one was taken away. */
function changesOf(before: PetAnswers, now: PetAnswers): PetAnswers | null {
  const fields = Object.keys({ ...before, ...now }).filter((field) => before[field] !== now[field])
  return fields.length ? Object.fromEntries(fields.map((field) => [field, now[field] ?? ''])) : null
}

/**
 * What a category asks of its pets, with the answers. `written` holds those that the user has changed, as part of a
 * draft; null: none. `stored` are those that the pet has already.
 */
export function usePetForm(
  categoryId: () => number | undefined,
  written: Ref<PetAnswers | null>,
  stored: () => PetRecord['fields'] = () => undefined,
) {
  const fields = ref<PetField[]>([])
  /** Stored answers with the user's own over them. */
  const answersOver = (known: PetRecord['fields']): PetAnswers =>
    Object.fromEntries(Object.entries({ ...known, ...written.value }).filter(([, answer]) => answer !== ''))
  /** For `LoadedContent`. */
  const definitions = useRecord(() => (categoryId() ? listFormFields(categoryId()!) : null), {
    dependsOn: categoryId,
    cache: createResponseCache(() => `pet_form_${categoryId()}`),
  })
  // From now on they are fetched as soon as there is a category, so that the form comes into view whole.
  void definitions.refresh()

  const filledIn = () => serialiseFields(fields.value) ?? {}
  let before: PetAnswers = {}
  /** In place: a sheet may be open for one of the fields, and the choice is still to be written into it. */
  function fill(values: PetRecord['fields']) {
    fields.value.forEach((field) => Object.assign(field, normaliseField(field)))
    fillFields(fields.value, values)
  }
  function showAnswers() {
    fill(stored())
    before = filledIn()
    if (written.value) fill(answersOver(stored()))
  }
  watch(
    () => definitions.isKnown.value && definitions.data.value,
    (asked) => {
      fields.value = asked ? normaliseFields(asked) : []
      showAnswers()
    },
    { immediate: true },
  )
  // The phone's copy of the pet comes first, what is newer after it.
  watch(() => JSON.stringify(stored()), showAnswers)
  watch(filledIn, (now) => {
    if (fields.value.length) written.value = changesOf(before, now)
  })

  // Nothing of a pet lies in the future.
  const latestDate = formatDate(new Date())
  return { fields, definitions, answersOver, latestDate }
}
