import { PET } from '../../app/services/endpoints/pets'
import { type RouteModule, ok, paginate } from '../core/routes'
import { buildGuideCoverPath } from './breeds'
import { searchBreeds, findBreedByName, findBreed } from './categories'
import { waitForGuides, findGuide } from './guides'

/** The day on which the guides were last revised. */
const GUIDES_UPDATED_AT = '2027-01-02'

/** Routes for the handbook, which lists all breeds and contains a guide for each. */
export const knowledge: RouteModule = ({ api, site }) => {
  site.server.once('request', (_, response) => response.once('close', waitForGuides))

  api.get(PET.VARIETY_PAGE, async ({ input }) => {
    const breeds = searchBreeds(input.text('name')).filter(({ catatoryId }) =>
      input.matchesFilter('catatoryId', catatoryId),
    )
    const { list, total } = paginate(breeds, input)
    await waitForGuides()
    return ok({ list: list.map((breed) => ({ ...breed, tags: findGuide(breed.id)?.tags })), total })
  })

  api.post(PET.KNOWLEDGE_GET, async ({ input }) => {
    const breed = findBreed(input.number('varietyId')) ?? findBreedByName(input.text('name'))
    await waitForGuides()
    const document = findGuide(breed?.id)?.document
    if (!breed || !document) return ok()
    const { name, enName = '' } = breed
    return ok({
      ...document,
      name,
      englishName: [enName, document.scientificName].filter(Boolean).join(' · '),
      imgUrl: `/static/${buildGuideCoverPath(enName)}`,
      updatedAt: GUIDES_UPDATED_AT,
    })
  })
}
