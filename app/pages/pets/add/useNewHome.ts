import { computed, toRef, toRefs, watch, type Ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { createSpace, listSpaceTemplates } from '../../../data/spaces/new-space'
import { getSpaceDevices, listSpacesForPet, updateSpace } from '../../../data/spaces/space'
import { isGoneError, hasSucceeded } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import type { PetDraft } from './pet-draft'

/** The space that the page was opened for, and its template. */
export interface Opener {
  spaceId?: number
  spaceTemplateId?: number
}

interface Choices<Row> {
  isKnown: Ref<boolean>
  data: Ref<Row[] | null>
}

/** What a new space is called until the user gives it another name. */
export const homeNameFor = (nickname: string) => `${nickname}的小窝`

/** Where a new pet is to live: in a space that is there, or in one that is made for it. */
export function useNewHome(draft: PetDraft, opener: Opener, petData: () => Record<string, unknown>) {
  const { mode, spaceId, templateId, spaceName } = toRefs(draft.home)
  const made = toRef(draft.home, 'made')
  const choice = () => draft.category?.id
  const { spaceTemplateId } = opener
  const spaces = useRecord(
    () => (choice() ? listSpacesForPet({ pageNo: 1, pageSize: 100, catatoryId: choice()!, spaceTemplateId }) : null),
    { dependsOn: choice },
  )
  const templates = useRecord(() => (choice() ? listSpaceTemplates(choice()!) : null), { dependsOn: choice })
  // From now on both are fetched as soon as there is a category, long before the user comes to them.
  void spaces.refresh()
  void templates.refresh()

  /** What was chosen, as long as the present category has it. Where there is only one, nobody has to choose. */
  function chosen<Row extends { id: number }>({ isKnown, data }: Choices<Row>, id: number | null): Row | null {
    const all = (isKnown.value && data.value) || []
    return (all.length === 1 ? all[0] : all.find((one) => one.id === id)) ?? null
  }
  const space = computed(() => chosen(spaces, spaceId.value))
  const template = computed(() => chosen(templates, templateId.value))

  /** The category for which there was no space, so that one has to be made. Another category may have some. */
  let homeless: number | undefined
  watch(spaces.data, (all) => {
    if (!all) return
    if (all.length && homeless && homeless !== choice()) {
      mode.value = 'select'
      homeless = undefined
    }
    if (all.some(({ id }) => id === opener.spaceId)) spaceId.value ??= opener.spaceId!
    if (all.length || mode.value === 'create') return
    trackEventAsync('创建宠物无空间模版', petData())
    mode.value = 'create'
    homeless = choice()
  })

  watch(
    () => draft.name,
    (name, before) => {
      if (spaceName.value === homeNameFor(before)) spaceName.value = homeNameFor(name)
    },
  )

  const isReady = computed(() =>
    mode.value === 'select' ? !!space.value : !!template.value && !!spaceName.value.trim(),
  )
  const missing = computed(() => {
    if (mode.value === 'select') return '请选择一个已有空间'
    return spaceName.value.trim() ? '' : '请输入空间名称'
  })

  /**
   * The space that an earlier try for this pet has made; none when anything else lives there by now. The pet itself
   * may, if only the answer was lost.
   */
  async function findMade(): Promise<number | undefined> {
    if (!made.value || made.value.breedId !== draft.breed!.id) return undefined
    const { id } = made.value
    const reply = await getSpaceDevices(id).catch((failure) => {
      if (isGoneError(failure)) return null
      throw failure
    })
    const isFree = hasSucceeded(reply) && reply.data?.every(({ objectName }) => objectName === draft.name.trim())
    return isFree ? id : undefined
  }

  /** The id of the chosen space, which is made now if it has to be; none when the backend refuses, and has said why. */
  async function provide(): Promise<number | undefined> {
    if (mode.value === 'select') return space.value!.id
    const wishes = { name: spaceName.value.trim(), catatoryId: choice()!, spaceTemplateId: template.value!.id }
    const id = await findMade()
    if (id) return hasSucceeded(await updateSpace({ id, ...wishes })) ? id : undefined
    const reply = await createSpace(wishes)
    if (!hasSucceeded(reply)) return undefined
    made.value = { id: reply.data!, breedId: draft.breed!.id }
    return reply.data
  }

  return { mode, spaces, templates, spaceId, space, templateId, template, spaceName, isReady, missing, provide }
}
export type NewHome = ReturnType<typeof useNewHome>
