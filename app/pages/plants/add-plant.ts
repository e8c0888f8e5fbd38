import { LIFE } from '../../data/general/codes'
import { createPet, getPetVarietyPage, type VarietyRecord } from '../../data/pets/pet'
import { getErrorMessage, hasSucceeded } from '../../services/reply'

/**
 * Returns the backend's record of a breed. If several categories have a breed with this name, prefers the one in the
 * given category. Throws an error with a message for the user if there is none.
 */
async function requireBreed(categoryName: string, breedName: string): Promise<VarietyRecord> {
  const reply = await getPetVarietyPage({ pageNo: 1, pageSize: 100, name: breedName })
  if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '添加失败'))
  const breedsWithName = (reply.data?.list ?? []).filter(({ name }) => name === breedName)
  const matchingBreed = breedsWithName.find(({ catatoryName }) => catatoryName === categoryName) ?? breedsWithName[0]
  if (!matchingBreed) throw new Error(`图鉴里还没有"${breedName}"，请换一个品种`)
  return matchingBreed
}

/** Adds a plant to the user's plants. Throws an error with a message for the user if that fails. */
export async function addPlant(plant: {
  kind: string
  breed: string
  name: string
  avatar: string
  features: string[]
}): Promise<void> {
  const { id, catatoryId } = await requireBreed(plant.kind, plant.breed)
  const reply = await createPet({
    type: LIFE.PLANT,
    catatoryId,
    varietyId: id,
    name: plant.name.trim(),
    // Requests a cartoon picture of the plant, which is shown on its card.
    isCartoon: 1,
    ...(plant.avatar && { avatar: plant.avatar }),
    ...(plant.features.length && { feature: plant.features.join('、') }),
  })
  if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '添加失败'))
}
