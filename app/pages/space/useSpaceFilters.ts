import { computed, ref, type Ref } from 'vue'
import { isFavorite, isInvited, type SpaceRecord } from '../../data/spaces/space'

export const ownerships = [
  { key: 'all', label: '全部', passes: () => true },
  { key: 'favorite', label: '收藏', passes: (space: SpaceRecord) => isFavorite(space) && !isInvited(space) },
  { key: 'invited', label: '受邀', passes: isInvited },
] as const
type Ownership = (typeof ownerships)[number]['key']

/** Narrows down the spaces that are loaded. */
export function useSpaceFilters(spaces: Readonly<Ref<SpaceRecord[]>>) {
  const ownership = ref<Ownership>('all')
  const chosenTemplate = ref<number | null>(null)

  /** The templates that occur, each named by its first space. Spaces without one stand under "全部" only. */
  const templates = computed(() => {
    const found = new Map<number, string>()
    for (const { spaceTemplateId: id, spaceTemplateName: name } of spaces.value) {
      if (id !== null && id !== undefined && !found.has(id)) found.set(id, name?.replace('模板', '') || String(id))
    }
    const tabs = [...found].map(([key, label]) => ({ key, label })).sort((a, b) => a.key - b.key)
    return [{ key: null, label: '全部' }, ...tabs]
  })
  /** None while the chosen one has no tab, as among spaces of another kind. */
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
