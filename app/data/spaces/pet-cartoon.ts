import { PET } from '../../services/endpoints/pets'
import { hasSucceeded } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { log } from '../../shell/log'
import { isSameCartoonImage } from '../ai/picture'
import type { PetRecord } from '../pets/pet'
import { changeHomeCard } from './home-cards'
import { getSpace, isInvited, takeCartoonFromPet } from './space'

type Drawn = Partial<Pick<PetRecord, 'cartoonImg' | 'spaceId'>> & { id: number | string }

/**
 * A space has a copy of the picture of one of its pets. Where that is the one before, or there is none yet, the new one
 * takes its place.
 */
async function followInSpace({ id, spaceId, cartoonImg }: Drawn, picture: string): Promise<void> {
  if (!spaceId) return
  const { data: space } = await withoutErrorToasts(() => getSpace(spaceId))
  if (!space || isInvited(space)) return
  if (space.spaceCartoonImag && !isSameCartoonImage(space.spaceCartoonImag, cartoonImg)) return
  if (hasSucceeded(await withoutErrorToasts(() => takeCartoonFromPet(spaceId, id))))
    changeHomeCard(spaceId, { spaceCartoonImag: picture })
}

/** Gives a pet another cartoon picture; its space follows by itself. */
export async function updateCartoon(pet: Drawn, picture: string) {
  const reply = await request({ url: PET.UPDATE_CARTOON, method: 'PUT', data: { id: pet.id, cartoonImg: picture } })
  if (hasSucceeded(reply))
    followInSpace(pet, picture).catch((failure) => log('warn', 'data/pet-cartoon', '空间里的卡通图没有更新:', failure))
  return reply
}
