import type { BreedKnowledge, KnowledgeTab } from '../../app/data/pets/breed'
import type { VarietyRecord } from '../../app/data/pets/pet'
import { PET } from '../../app/services/endpoints/pets'
import { type Area, ok } from '../core/area'
import { guideCoverOf } from './breeds'
import { varietyCalled, varietyOf } from './categories'
import { guidesRead, guideTo } from './guides'
import { CATEGORY_TEXTS, group } from './knowledge-texts'

/** When somebody last went through the guides. */
const EDITION = '2027-01-02'

/** The guide to the whole category, for breeds that still wait for their own. */
function generalGuide({ catatoryId, catatoryName, description }: VarietyRecord): BreedKnowledge | undefined {
  const draft = CATEGORY_TEXTS[catatoryId]
  if (!draft) return undefined
  const { facts, scores, chapters } = draft
  const overview: KnowledgeTab = {
    name: 'overview',
    sections: [{ fields: Object.entries(facts).map(([label, value]) => ({ label, value })) }],
  }
  const rest = Object.entries(chapters).map(([title, content]): KnowledgeTab => ({
    name: title,
    ...(typeof content === 'string' ? { content } : { sections: content }),
  }))
  return {
    temperamentTags: description?.match(/[^#\s]+/g) ?? [],
    summary: `这里是${catatoryName}都适用的养护要点，这个品种自己的指南还在编写。`,
    tabs: [overview, ...rest, { name: '综合评分', sections: [group('满分 10 分', scores)] }],
  }
}

/** What the handbook tells of each breed. */
export const knowledge: Area = ({ api, site }) => {
  site.server.once('request', (_, response) => response.once('close', guidesRead))

  api.post(PET.KNOWLEDGE_GET, async ({ input }) => {
    const breed = varietyOf(input.number('varietyId')) ?? varietyCalled(input.text('name'))
    if (!breed) return ok()
    await guidesRead()
    const document = guideTo(breed.id)?.document ?? generalGuide(breed)
    if (!document) return ok()
    const { name, enName = '' } = breed
    return ok({
      ...document,
      name,
      englishName: [enName, document.scientificName].filter(Boolean).join(' · '),
      imgUrl: `/static/${guideCoverOf(enName)}`,
      updatedAt: EDITION,
    })
  })
}
