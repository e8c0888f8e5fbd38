import { computed, ref, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import type { CategoryRecord } from '../../data/pets/pet'
import { listSpaceTemplates } from '../../data/spaces/new-space'

/**
 * Lets the user select a template for a new space. If the category has only one template, it is selected automatically.
 */
export function useTemplateChoice(category: Readonly<Ref<CategoryRecord | null>>) {
  const chosenId = ref<number | null>(null)
  const templates = useRecord(
    async () => (category.value ? listSpaceTemplates(category.value.id) : { code: 0, data: [] }),
    { getRecordKey: () => category.value?.id },
  )
  // After this first call, the templates load whenever the category changes. So they are there before the user needs
  // them.
  void templates.refresh()
  const template = computed(() => {
    const availableTemplates = (templates.isKnown.value && templates.data.value) || []
    return availableTemplates.length === 1
      ? availableTemplates[0]
      : availableTemplates.find(({ id }) => id === chosenId.value)
  })
  return { templates, template, chooseTemplate: (id: number | null) => void (chosenId.value = id) }
}
export type TemplateChoice = ReturnType<typeof useTemplateChoice>
