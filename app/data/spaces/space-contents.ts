import { $staticUrl } from '../../services/environment'
import type { ApiResponse } from '../../services/reply'
import { createResponseCacheByKey } from '../../services/response-cache'
import type { DeviceRecord } from '../devices/device'
import { BINDING, type BindingType } from '../general/codes'
import { getPet } from '../pets/pet'
import { getSpaceDevices, type SpaceBinding } from './space'
import { boundDevice } from './space-devices'

/** A pet as the page lists it. */
export interface SpacePet {
  id: number | string
  name: string
  /** Empty without a picture. */
  avatar: string
  varietyName: string
  catatoryName: string
}

/** Who and what lives in a space. */
export interface SpaceContents {
  pets: SpacePet[]
  devices: DeviceRecord[]
  /** With those whose records could not be read. */
  deviceCount: number
}

/** Of the last few spaces. */
export const copyOfContents = (spaceId: () => string) => createResponseCacheByKey('space_contents', spaceId)

const askForPicture = (petId: SpacePet['id']) =>
  getPet(petId).then(
    ({ data }) => data && (data.avatar || data.cartoonImg || data.avatarUrl),
    () => '',
  )

export async function getSpaceContents(
  spaceId: string,
  before: SpaceContents | null,
): Promise<ApiResponse<SpaceContents>> {
  const { data, ...reply } = await getSpaceDevices(spaceId)
  if (!data) return reply
  /** Each once. */
  const bound = (type: BindingType) => [
    ...new Map(data.filter((one) => one.objectType === type).map((one) => [String(one.objectId), one])).values(),
  ]

  async function readPet({ objectId: id, objectName, ...pet }: SpaceBinding): Promise<SpacePet> {
    const { cartoonImg, varietyName = '', catatoryName = '' } = pet
    // Not every binding has the pet's pictures.
    const told = cartoonImg || pet.avatar || pet.avatarUrl
    const avatar = told ?? (before?.pets.find((one) => one.id === id)?.avatar || askForPicture(id))
    return { id, name: objectName || '未知宠物', avatar: $staticUrl(await avatar), varietyName, catatoryName }
  }

  /** One that could not be read just now stays as it was. */
  const readDevice = (binding: SpaceBinding) =>
    boundDevice(binding).catch((failure) => {
      const known = before?.devices.find(({ id }) => id === String(binding.objectId))
      if (known) return known
      throw failure
    })

  const boundDevices = bound(BINDING.DEVICE)
  const [pets, devices] = await Promise.all([
    Promise.all(bound(BINDING.PET).map(readPet)),
    Promise.all(boundDevices.map(readDevice)),
  ])
  return { ...reply, data: { pets, devices: devices.filter((one) => !!one), deviceCount: boundDevices.length } }
}
