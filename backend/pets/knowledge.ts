import { PET } from '../../app/services/endpoints/pets'
import { type Area, ok, pageOf } from '../core/area'
import { guideCoverOf } from './breeds'
import { varietiesWith, varietyCalled, varietyOf } from './categories'
import { guidesRead, guideTo } from './guides'

/** When somebody last went through the guides. */
const EDITION = '2027-01-02'

/** The handbook: all breeds, and what is known of each. */
export const knowledge: Area = ({ api, site }) => {
  site.server.once('request', (_, response) => response.once('close', guidesRead))

  api.get(PET.VARIETY_PAGE, async ({ input }) => {
    const found = varietiesWith(input.text('name')).filter(({ catatoryId }) => input.takes('catatoryId', catatoryId))
    const { list, total } = pageOf(found, input)
    await guidesRead()
    return ok({ list: list.map((breed) => ({ ...breed, tags: guideTo(breed.id)?.tags })), total })
  })

  api.post(PET.KNOWLEDGE_GET, async ({ input }) => {
    const breed = varietyOf(input.number('varietyId')) ?? varietyCalled(input.text('name'))
    await guidesRead()
    const document = guideTo(breed?.id)?.document
    if (!breed || !document) return ok()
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
