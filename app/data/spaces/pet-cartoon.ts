import { PET } from '../../services/endpoints/pets'
import { succeeded } from '../../services/reply'
import { quietly, request } from '../../services/request'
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
  const { data: space } = await quietly(() => getSpace(spaceId))
  if (!space || isInvited(space)) return
  if (space.spaceCartoonImag && !isSameCartoonImage(space.spaceCartoonImag, cartoonImg)) return
  if (succeeded(await quietly(() => takeCartoonFromPet(spaceId, id))))
    changeHomeCard(spaceId, { spaceCartoonImag: picture })
}

/** Gives a pet another cartoon picture; its space follows by itself. */
export async function updateCartoon(pet: Drawn, picture: string) {
  const reply = await request({ url: PET.UPDATE_CARTOON, method: 'PUT', data: { id: pet.id, cartoonImg: picture } })
  if (succeeded(reply))
    followInSpace(pet, picture).catch((failure) => log('warn', 'data/pet-cartoon', '空间里的卡通图没有更新:', failure))
  return reply
}
