import { LIFE } from '../../data/general/codes'
import { createPet, getPetVarietyPage, type VarietyRecord } from '../../data/pets/pet'
import { getErrorMessage, hasSucceeded } from '../../services/reply'

/** The backend's own record of a breed; several kinds may have one of that name. */
async function findBreed(kind: string, name: string): Promise<VarietyRecord> {
  const reply = await getPetVarietyPage({ pageNo: 1, pageSize: 100, name })
  if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '添加失败'))
  const called = (reply.data?.list ?? []).filter((breed) => breed.name === name)
  const found = called.find(({ catatoryName }) => catatoryName === kind) ?? called[0]
  if (!found) throw new Error(`图鉴里还没有"${name}"，请换一个品种`)
  return found
}

/** Adds a plant to the user's garden; fails with the reason in words. */
export async function addPlant(plant: {
  kind: string
  breed: string
  name: string
  avatar: string
  features: string[]
}): Promise<void> {
  const { id, catatoryId } = await findBreed(plant.kind, plant.breed)
  const reply = await createPet({
    type: LIFE.PLANT,
    catatoryId,
    varietyId: id,
    name: plant.name.trim(),
    // It stands on the balcony of its card.
    isCartoon: 1,
    ...(plant.avatar && { avatar: plant.avatar }),
    ...(plant.features.length && { feature: plant.features.join('、') }),
  })
  if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '添加失败'))
}
