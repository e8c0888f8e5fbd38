import { computed, ref, type Ref } from 'vue'
import { isFavorite, isSharedByOtherUser, type SpaceRecord } from '../../data/spaces/space'

export const ownerships = [
  { key: 'all', label: '全部', passes: () => true },
  { key: 'favorite', label: '收藏', passes: (space: SpaceRecord) => isFavorite(space) && !isSharedByOtherUser(space) },
  { key: 'invited', label: '受邀', passes: isSharedByOtherUser },
] as const
type Ownership = (typeof ownerships)[number]['key']

/** Filters the loaded spaces by ownership and template. */
export function useSpaceFilters(spaces: Readonly<Ref<SpaceRecord[]>>) {
  const ownership = ref<Ownership>('all')
  const chosenTemplate = ref<number | null>(null)

  /** Tabs for the templates of the loaded spaces. Spaces without a template are only listed under "全部" (all). */
  const templates = computed(() => {
    const found = new Map<number, string>()
    for (const { spaceTemplateId: id, spaceTemplateName: name } of spaces.value) {
      if (id !== null && id !== undefined && !found.has(id)) found.set(id, name?.replace('模板', '') || String(id))
    }
    const tabs = [...found].map(([key, label]) => ({ key, label })).sort((a, b) => a.key - b.key)
    return [{ key: null, label: '全部' }, ...tabs]
  })
  /** Id of the selected template, or null if none of the loaded spaces uses it. */
  const template = computed(() => templates.value.find(({ key }) => key === chosenTemplate.value)?.key ?? null)

  const spacesOfOwnership = computed(() =>
    spaces.value.filter(ownerships.find(({ key }) => key === ownership.value)!.passes),
  )
  const visibleSpaces = computed(() =>
    spacesOfOwnership.value.filter(
      ({ spaceTemplateId }) => template.value === null || spaceTemplateId === template.value,
    ),
  )

  return { ownership, chosenTemplate, template, templates, spacesOfOwnership, visibleSpaces }
}
