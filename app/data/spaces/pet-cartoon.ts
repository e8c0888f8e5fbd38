import { PET } from '../../services/endpoints/pets'
import { hasSucceeded } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { log } from '../../shell/log'
import { isSameCartoonImage } from '../ai/picture'
import type { PetRecord } from '../pets/pet'
import { updateSpaceInLists } from './home-cards'
import { getSpace, isSharedByOtherUser, copyPetCartoonToSpace } from './space'

type PetWithCartoon = Partial<Pick<PetRecord, 'cartoonImg' | 'spaceId'>> & { id: number | string }

/**
 * Updates the copy of a pet's cartoon picture that the pet's space shows. Does nothing if the space shows another pet,
 * or if it belongs to another user.
 */
async function updateSpaceCartoon({ id, spaceId, cartoonImg }: PetWithCartoon, newCartoonUrl: string): Promise<void> {
  if (!spaceId) return
  const { data: space } = await withoutErrorToasts(() => getSpace(spaceId))
  if (!space || isSharedByOtherUser(space)) return
  if (space.spaceCartoonImag && !isSameCartoonImage(space.spaceCartoonImag, cartoonImg)) return
  if (hasSucceeded(await withoutErrorToasts(() => copyPetCartoonToSpace(spaceId, id))))
    updateSpaceInLists(spaceId, { spaceCartoonImag: newCartoonUrl })
}

/** Changes the cartoon picture of a pet. Afterwards updates the picture of the pet's space in the background. */
export async function updatePetCartoon(pet: PetWithCartoon, newCartoonUrl: string) {
  const reply = await request({
    url: PET.UPDATE_CARTOON,
    method: 'PUT',
    data: { id: pet.id, cartoonImg: newCartoonUrl },
  })
  if (hasSucceeded(reply))
    updateSpaceCartoon(pet, newCartoonUrl).catch((error) =>
      log('warn', 'data/pet-cartoon', '空间里的卡通图没有更新:', error),
    )
  return reply
}
