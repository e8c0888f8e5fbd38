import { computed, toRef, toRefs, watch, type Ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { createSpace, listSpaceTemplates } from '../../../data/spaces/new-space'
import { getSpaceDevices, listSpacesSuitableForPet, updateSpace } from '../../../data/spaces/space'
import { isGoneError, hasSucceeded } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import type { PetDraft } from './pet-draft'

/** The space whose page has opened the form for a new pet, and the id of its template. */
export interface InitialSpace {
  spaceId?: number
  spaceTemplateId?: number
}

/** The state of a list from `useRecord`. */
interface LoadedRows<Row> {
  isKnown: Ref<boolean>
  data: Ref<Row[] | null>
}

/** Returns the name that a new space has until the user enters another one. */
export const formatSpaceName = (petName: string) => `${petName}的小窝`

/**
 * Lets the user choose an existing space for a new pet, or enter a new one. The choice is stored in the pet's draft.
 */
export function usePetSpaceChoice(
  draft: PetDraft,
  initialSpace: InitialSpace,
  getTrackingData: () => Record<string, unknown>,
) {
  const { mode, spaceId, templateId, spaceName } = toRefs(draft.home)
  const createdSpace = toRef(draft.home, 'made')
  const getCategoryId = () => draft.category?.id
  const { spaceTemplateId } = initialSpace
  const spaces = useRecord(
    () =>
      getCategoryId()
        ? listSpacesSuitableForPet({ pageNo: 1, pageSize: 100, catatoryId: getCategoryId()!, spaceTemplateId })
        : null,
    { getRecordKey: getCategoryId },
  )
  const templates = useRecord(() => (getCategoryId() ? listSpaceTemplates(getCategoryId()!) : null), {
    getRecordKey: getCategoryId,
  })
  // Loads both lists as soon as the user has selected a category, because a later step needs them. Without these first
  // calls, `useRecord` would not load the lists when the category changes.
  void spaces.refresh()
  void templates.refresh()

  /**
   * Returns the row with the selected id, or null if the list doesn't contain it. If the list has only one row, returns
   * that row, so that the user doesn't have to select it.
   */
  function findSelectedOrOnlyRow<Row extends { id: number }>(
    { isKnown, data }: LoadedRows<Row>,
    id: number | null,
  ): Row | null {
    const rows = (isKnown.value && data.value) || []
    return (rows.length === 1 ? rows[0] : rows.find((row) => row.id === id)) ?? null
  }
  const space = computed(() => findSelectedOrOnlyRow(spaces, spaceId.value))
  const template = computed(() => findSelectedOrOnlyRow(templates, templateId.value))

  /**
   * If the user has no space for the selected category, `mode` changes to "create", and the id of the category is
   * stored here. If the user then selects a category that has spaces, `mode` changes back.
   */
  let categoryWithoutSpaces: number | undefined
  /**
   * Selects the space whose page has opened the form. If the user has no space for the category, lets them create one.
   */
  function preselectModeAndSpace() {
    const loadedSpaces = spaces.data.value
    if (!loadedSpaces) return
    if (loadedSpaces.length && categoryWithoutSpaces && categoryWithoutSpaces !== getCategoryId()) {
      mode.value = 'select'
      categoryWithoutSpaces = undefined
    }
    if (loadedSpaces.some(({ id }) => id === initialSpace.spaceId)) spaceId.value ??= initialSpace.spaceId!
    if (loadedSpaces.length || mode.value === 'create') return
    trackEventAsync('创建宠物无空间模版', getTrackingData())
    mode.value = 'create'
    categoryWithoutSpaces = getCategoryId()
  }
  watch(spaces.data, preselectModeAndSpace)

  /** Changes the name of the new space together with the pet's name, unless the user has entered another one. */
  function updateDefaultSpaceName(petName: string, previousPetName: string) {
    if (spaceName.value === formatSpaceName(previousPetName)) spaceName.value = formatSpaceName(petName)
  }
  watch(() => draft.name, updateDefaultSpaceName)

  const isComplete = computed(() =>
    mode.value === 'select' ? !!space.value : !!template.value && !!spaceName.value.trim(),
  )
  /** Says what is missing if the choice is not complete. */
  const errorMessage = computed(() => {
    if (mode.value === 'select') return '请选择一个已有空间'
    return spaceName.value.trim() ? '' : '请输入空间名称'
  })

  /**
   * If an earlier attempt to create this pet has failed after its space was created, returns the id of that space.
   * Returns undefined if the space now contains another pet or a device. The space may contain this pet: the backend
   * has then created it, but its reply was lost.
   */
  async function findReusableSpace(): Promise<number | undefined> {
    if (!createdSpace.value || createdSpace.value.breedId !== draft.breed!.id) return undefined
    const { id } = createdSpace.value
    const reply = await getSpaceDevices(id).catch((error) => {
      if (isGoneError(error)) return null
      throw error
    })
    const isFree = hasSucceeded(reply) && reply.data?.every(({ objectName }) => objectName === draft.name.trim())
    return isFree ? id : undefined
  }

  /**
   * Returns the id of the selected space, and creates the space first if it is a new one. Returns undefined if the
   * backend refuses that. The user has then seen an error message.
   */
  async function getOrCreateSpace(): Promise<number | undefined> {
    if (mode.value === 'select') return space.value!.id
    const spaceFields = {
      name: spaceName.value.trim(),
      catatoryId: getCategoryId()!,
      spaceTemplateId: template.value!.id,
    }
    const id = await findReusableSpace()
    if (id) return hasSucceeded(await updateSpace({ id, ...spaceFields })) ? id : undefined
    const reply = await createSpace(spaceFields)
    if (!hasSucceeded(reply)) return undefined
    createdSpace.value = { id: reply.data!, breedId: draft.breed!.id }
    return reply.data
  }

  return {
    mode,
    spaces,
    templates,
    spaceId,
    space,
    templateId,
    template,
    spaceName,
    isComplete,
    errorMessage,
    getOrCreateSpace,
  }
}
export type PetSpaceChoice = ReturnType<typeof usePetSpaceChoice>
