import { computed, toRefs, watch } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import { createSpace, listSpacesForPet, listSpaceTemplates, updateSpace } from '../../../data/spaces/space'
import { RequestFailure, succeeded } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import type { PetDraft } from './pet-draft'

/** The space that the page was opened for, and its template. */
export interface Opener {
  spaceId?: number
  spaceTemplateId?: number
}

/** Where a new pet is to live: in a space that is there, or in one that is made for it. */
export function useNewHome(draft: PetDraft, opener: Opener, petData: () => Record<string, unknown>) {
  const { mode, spaceId, templateId, spaceName, madeId } = toRefs(draft.home)
  const choice = () => draft.category?.id
  const { spaceTemplateId } = opener
  const spaces = useRecord(
    () => listSpacesForPet({ pageNo: 1, pageSize: 100, catatoryId: choice()!, spaceTemplateId }),
    { choice },
  )
  const templates = useRecord(() => listSpaceTemplates(choice()!), { choice })

  // What was chosen counts as long as the present category has it.
  const space = computed(
    () => (spaces.isKnown.value && spaces.data.value!.find(({ id }) => id === spaceId.value)) || null,
  )
  const template = computed(() => {
    const all = (templates.isKnown.value && templates.data.value) || []
    return (all.length === 1 ? all[0] : all.find(({ id }) => id === templateId.value)) ?? null
  })

  watch(spaces.data, (all) => {
    if (!all) return
    if (all.some(({ id }) => id === opener.spaceId)) spaceId.value ??= opener.spaceId!
    if (all.length || mode.value === 'create') return
    trackEventAsync('创建宠物无空间模版', petData())
    mode.value = 'create'
  })

  const isReady = computed(() =>
    mode.value === 'select' ? !!space.value : !!template.value && !!spaceName.value.trim(),
  )
  const missing = computed(() => {
    if (mode.value === 'select') return '请选择一个已有空间'
    return spaceName.value.trim() ? '' : '请输入空间名称'
  })

  /** The id of the chosen space, which is made now if it has to be; none when the backend refuses, and has said why. */
  async function provide(): Promise<number | undefined> {
    if (mode.value === 'select') return spaceId.value!
    const made = { name: spaceName.value.trim(), catatoryId: choice()!, spaceTemplateId: template.value!.id }
    if (madeId.value) {
      const reply = await updateSpace({ id: madeId.value, ...made }).catch((failure) => {
        // Refused: it has been deleted since.
        if (!(failure instanceof RequestFailure)) throw failure
      })
      if (reply) return succeeded(reply) ? madeId.value : undefined
    }
    const reply = await createSpace(made)
    if (!succeeded(reply)) return undefined
    madeId.value = reply.data!
    return madeId.value
  }

  return { mode, spaces, templates, spaceId, space, templateId, template, spaceName, isReady, missing, provide }
}
export type NewHome = ReturnType<typeof useNewHome>
