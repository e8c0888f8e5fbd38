import { computed, ref, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import {
  createSpace,
  listSpacesForNewDevice,
  listSpaceTemplatesForDevice,
  type SpaceTemplate,
} from '../../data/spaces/new-space'
import type { SpaceRecord } from '../../data/spaces/space'
import { hasSucceeded, type ApiResponse } from '../../services/reply'

/** The space for a new device: either an existing one or a new one. */
export function useSpaceChoice(productId: Ref<string>, deviceName: Ref<string>) {
  const spaceMode = ref<'select' | 'create'>('select')
  const selectedId = ref<SpaceRecord['id'] | null>(null)
  const spaceName = ref('')
  const selectedTemplateId = ref<SpaceTemplate['id'] | null>(null)

  const getProductId = () => productId.value
  const existingSpaces = useRecord(() => listSpacesForNewDevice(productId.value), {
    getRecordKey: getProductId,
  })
  const spaceTemplates = useRecord(
    async () => (productId.value ? listSpaceTemplatesForDevice(productId.value) : { code: 0, data: [] }),
    { getRecordKey: getProductId },
  )
  const selectedSpace = computed(() => existingSpaces.data.value?.find(({ id }) => id === selectedId.value))
  function getSelectedOrFirstTemplateId() {
    const ids = spaceTemplates.data.value?.map(({ id }) => id) ?? []
    return ids.find((id) => id === selectedTemplateId.value) ?? ids[0] ?? null
  }
  const selectTemplate = (id: SpaceTemplate['id'] | null) => void (selectedTemplateId.value = id)
  const templateId = computed({ get: getSelectedOrFirstTemplateId, set: selectTemplate })
  const isSpaceChosen = computed(() =>
    spaceMode.value === 'select' ? !!selectedSpace.value : !!spaceName.value.trim() && templateId.value !== null,
  )

  const suggestSpaceName = () => void (spaceName.value ||= deviceName.value && `${deviceName.value}的空间`)

  /**
   * The space that was created last, with the fields of its request. If the user tries again with the same fields, it
   * is used instead of creating another one.
   */
  let lastCreated = { fieldsText: '', id: 0 }
  async function getOrCreateSpace(): Promise<ApiResponse<number>> {
    if (spaceMode.value === 'select') return { code: 0, data: selectedSpace.value!.id }
    const space = { name: spaceName.value.trim(), spaceTemplateId: templateId.value }
    const fieldsText = JSON.stringify(space)
    if (lastCreated.fieldsText === fieldsText) return { code: 0, data: lastCreated.id }
    const reply = await createSpace(space)
    if (hasSucceeded(reply)) lastCreated = { fieldsText, id: reply.data! }
    return reply
  }

  return {
    spaceMode,
    existingSpaces,
    selectedId,
    selectedSpace,
    spaceName,
    spaceTemplates,
    templateId,
    isSpaceChosen,
    suggestSpaceName,
    getOrCreateSpace,
  }
}
export type SpaceChoice = ReturnType<typeof useSpaceChoice>
