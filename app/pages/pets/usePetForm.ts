import { ref, watch, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { formatDate } from '../../data/general/time-labels'
import { listPetFormFields, type PetRecord } from '../../data/pets/pet'
import {
  createPetField,
  createPetFields,
  fillFields,
  serialiseFields,
  type PetField,
  type PetFieldDef,
} from '../../data/pets/pet-fields'
import { createResponseCache } from '../../services/response-cache'

/** The values of a pet's additional fields. The keys are the field codes. */
export type PetFieldValues = NonNullable<PetRecord['fields']>

/**
 * Returns the fields whose value has changed. A removed value becomes an empty text. Returns null if nothing has
 * changed.
 */
function getChangedValues(previousValues: PetFieldValues, currentValues: PetFieldValues): PetFieldValues | null {
  const fields = Object.keys({ ...previousValues, ...currentValues }).filter(
    (field) => previousValues[field] !== currentValues[field],
  )
  return fields.length ? Object.fromEntries(fields.map((field) => [field, currentValues[field] ?? ''])) : null
}

/**
 * Creates the form with the additional fields of a category. `changedValues` holds the values that the user has
 * changed, or null if there are none. It can be stored in a draft. `getStoredValues` returns the values that the pet
 * already has.
 */
export function usePetForm(
  getCategoryId: () => number | undefined,
  changedValues: Ref<PetFieldValues | null>,
  getStoredValues: () => PetRecord['fields'] = () => undefined,
) {
  const fields = ref<PetField[]>([])
  /** Returns stored values with the user's changes. Fields that the user has cleared are left out. */
  const mergeChangedValues = (storedValues: PetRecord['fields']): PetFieldValues =>
    Object.fromEntries(Object.entries({ ...storedValues, ...changedValues.value }).filter(([, value]) => value !== ''))
  /** The definitions of the fields. Pass them to `LoadedContent`, which shows a placeholder until they are loaded. */
  const definitions = useRecord(() => (getCategoryId() ? listPetFormFields(getCategoryId()!) : null), {
    getRecordKey: getCategoryId,
    cache: createResponseCache(() => `pet_form_${getCategoryId()}`),
  })
  // Loads the definitions. Without this first call, `useRecord` would not load them when the category changes either.
  void definitions.refresh()

  const getEnteredValues = () => serialiseFields(fields.value) ?? {}
  let initialValues: PetFieldValues = {}
  /**
   * Fills the form with values. Changes the existing field objects instead of replacing them, because a sheet may be
   * open that will write the user's choice into one of them.
   */
  function fillForm(values: PetRecord['fields']) {
    fields.value.forEach((field) => Object.assign(field, createPetField(field)))
    fillFields(fields.value, values)
  }
  /** Shows the stored values with the user's changes. */
  function showStoredAndChangedValues() {
    fillForm(getStoredValues())
    initialValues = getEnteredValues()
    if (changedValues.value) fillForm(mergeChangedValues(getStoredValues()))
  }
  function showFormFields(fieldDefinitions: PetFieldDef[]) {
    fields.value = createPetFields(fieldDefinitions)
    showStoredAndChangedValues()
  }
  watch(() => (definitions.isKnown.value && definitions.data.value) || [], showFormFields, { immediate: true })
  // The stored values change when the backend's reply replaces the cached pet.
  watch(() => JSON.stringify(getStoredValues()), showStoredAndChangedValues)
  function updateChangedValues(enteredValues: PetFieldValues) {
    if (fields.value.length) changedValues.value = getChangedValues(initialValues, enteredValues)
  }
  watch(getEnteredValues, updateChangedValues)

  // The dates of a pet, such as its birthday, can't be in the future.
  const latestDate = formatDate(new Date())
  return { fields, definitions, mergeChangedValues, latestDate }
}
