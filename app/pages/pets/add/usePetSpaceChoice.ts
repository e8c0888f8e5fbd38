import { computed, toRef, toRefs, watch, type Ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { createSpace, listSpaceTemplates } from '../../../data/spaces/new-space'
import { getSpaceDevices, listSpacesForPet, updateSpace } from '../../../data/spaces/space'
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
        ? listSpacesForPet({ pageNo: 1, pageSize: 100, catatoryId: getCategoryId()!, spaceTemplateId })
        : null,
    { reloadWhenChanged: getCategoryId },
  )
  const templates = useRecord(() => (getCategoryId() ? listSpaceTemplates(getCategoryId()!) : null), {
    reloadWhenChanged: getCategoryId,
  })
  // Loads both lists as soon as the user has selected a category, because a later step needs them. Without these first
  // calls, `useRecord` would not load the lists when the category changes.
  void spaces.refresh()
  void templates.refresh()

  /**
   * Returns the row that the user has selected by its id, or null if the current category has no such row. If there is
   * only one row, returns that row, so that the user doesn't have to select it.
   */
  function findSelectedRow<Row extends { id: number }>(
    { isKnown, data }: LoadedRows<Row>,
    id: number | null,
  ): Row | null {
    const rows = (isKnown.value && data.value) || []
    return (rows.length === 1 ? rows[0] : rows.find((row) => row.id === id)) ?? null
  }
  const space = computed(() => findSelectedRow(spaces, spaceId.value))
  const template = computed(() => findSelectedRow(templates, templateId.value))

  /**
   * The id of a category for which the user has no space, so that `mode` was changed to "create". If the user selects
   * another category that has spaces, `mode` is changed back.
   */
  let categoryWithoutSpaces: number | undefined
  /** Selects the space whose page has opened the form. If the user has no space, lets them create one. */
  function adaptChoiceToSpaces() {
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
  watch(spaces.data, adaptChoiceToSpaces)

  watch(
    () => draft.name,
    (name, previousName) => {
      if (spaceName.value === formatSpaceName(previousName)) spaceName.value = formatSpaceName(name)
    },
  )

  const isComplete = computed(() =>
    mode.value === 'select' ? !!space.value : !!template.value && !!spaceName.value.trim(),
  )
  /** Says what is missing if the choice is not complete. */
  const errorMessage = computed(() => {
    if (mode.value === 'select') return '请选择一个已有空间'
    return spaceName.value.trim() ? '' : '请输入空间名称'
  })

  /**
   * Returns the id of the space that the app has created in an earlier attempt to create this pet. Returns undefined if
   * it now contains another pet or a device. If it contains this pet, it can still be used: the pet was then created,
   * but the app has received no confirmation.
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
