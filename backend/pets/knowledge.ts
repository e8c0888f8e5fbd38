import type { BreedKnowledge, KnowledgeTab } from '../../app/data/pets/breed'
import type { VarietyRecord } from '../../app/data/pets/pet'
import { PET } from '../../app/services/endpoints/pets'
import { type Area, ok } from '../core/area'
import { varietyCalled, varietyOf } from './categories'
import { BREED_TEXTS, CATEGORY_TEXTS, group, type Draft } from './knowledge-texts'

function documentOf(name: string, { facts, scores, chapters, ...head }: Draft): BreedKnowledge {
  const overview: KnowledgeTab = {
    name: 'overview',
    sort: 1,
    sections: [{ fields: Object.entries(facts).map(([label, value]) => ({ label, value })) }],
  }
  const rest = Object.entries(chapters).map(([title, content], index): KnowledgeTab => ({
    name: `chapter${index + 1}`,
    title,
    sort: index + 2,
    ...(typeof content === 'string' ? { content } : { sections: content }),
  }))
  const rating: KnowledgeTab = { name: 'rating', title: '综合评分', sort: 99, sections: [group('满分 10 分', scores)] }
  return { ...head, name, updatedAt: '2026-05-30', tabs: [overview, ...rest, rating] }
}

/** The guide to the whole category, with what is known of the breed itself. */
function generalDraft({ catatoryId, catatoryName, enName, description }: VarietyRecord): Draft | undefined {
  const draft = CATEGORY_TEXTS[catatoryId]
  return (
    draft && {
      ...draft,
      englishName: enName,
      temperamentTags: description?.match(/[^#\s]+/g) ?? [],
      summary: `这里是${catatoryName}都适用的养护要点，这个品种自己的指南还在编写。`,
    }
  )
}

/** What is known about breeds; some still wait for their author. */
export const knowledge: Area = ({ api }) => {
  api.post(PET.KNOWLEDGE_GET, ({ input }) => {
    const breed = varietyOf(input.number('varietyId')) ?? varietyCalled(input.text('name'))
    const draft = breed && (BREED_TEXTS[breed.id] ?? generalDraft(breed))
    return ok(draft && documentOf(breed.name, draft))
  })
}
