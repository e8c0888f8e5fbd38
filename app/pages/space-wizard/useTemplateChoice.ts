import { computed, ref, type Ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import type { CategoryRecord } from '../../data/pets/pet'
import { listSpaceTemplates } from '../../data/spaces/new-space'

/** What the space is made from. A choice counts only while the category's list has it; a single template needs none. */
export function useTemplateChoice(category: Readonly<Ref<CategoryRecord | null>>) {
  const chosenId = ref<number | null>(null)
  const templates = useRecord(
    async () => (category.value ? listSpaceTemplates(category.value.id) : { code: 0, data: [] }),
    { dependsOn: () => category.value?.id },
  )
  // From now on each chosen category has its templates fetched, while the user still types the name.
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
