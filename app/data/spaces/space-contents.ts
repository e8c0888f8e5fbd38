import { $staticUrl } from '../../services/environment'
import type { ApiResponse } from '../../services/reply'
import { createKeyedResponseCache } from '../../services/response-cache'
import type { DeviceRecord } from '../devices/device'
import { BINDING, type BindingType } from '../general/codes'
import { getPet } from '../pets/pet'
import { getSpaceDevices, type SpaceBinding } from './space'
import { loadBoundDevice } from './space-devices'

/** A pet in the list on the page of a space. */
export interface SpacePet {
  id: number | string
  name: string
  /** URL of the pet's picture. Empty if there is none. */
  avatar: string
  varietyName: string
  catatoryName: string
}

/** The pets and devices in a space. */
export interface SpaceContents {
  pets: SpacePet[]
  devices: DeviceRecord[]
  /** Number of devices in the space, including those whose records couldn't be loaded. */
  deviceCount: number
}

/** Creates a cache for the contents of the spaces that were opened last. */
export const createSpaceContentsCache = (getSpaceId: () => string) =>
  createKeyedResponseCache('space_contents', getSpaceId)

const fetchPetPictureUrl = (petId: SpacePet['id']) =>
  getPet(petId).then(
    ({ data }) => data && (data.avatar || data.cartoonImg || data.avatarUrl),
    () => '',
  )

export async function getSpaceContents(
  spaceId: string,
  previousContents: SpaceContents | null,
): Promise<ApiResponse<SpaceContents>> {
  const { data, ...reply } = await getSpaceDevices(spaceId)
  if (!data) return reply
  /** Returns the pets or devices without duplicates. */
  const getBindingsOfType = (type: BindingType) => [
    ...new Map(data.filter((one) => one.objectType === type).map((one) => [String(one.objectId), one])).values(),
  ]

  async function toSpacePet({ objectId: id, objectName, ...pet }: SpaceBinding): Promise<SpacePet> {
    const { cartoonImg, varietyName = '', catatoryName = '' } = pet
    // Some bindings contain no picture of the pet.
    const pictureInBinding = cartoonImg || pet.avatar || pet.avatarUrl
    const avatar =
      pictureInBinding ?? (previousContents?.pets.find((one) => one.id === id)?.avatar || fetchPetPictureUrl(id))
    return { id, name: objectName || '未知宠物', avatar: $staticUrl(await avatar), varietyName, catatoryName }
  }

  /** Loads a device. If the request fails, returns the previous record of the device. */
  async function loadDeviceOrKeepPrevious(binding: SpaceBinding): Promise<DeviceRecord | undefined> {
    try {
      return await loadBoundDevice(binding)
    } catch (error) {
      const previousDevice = previousContents?.devices.find(({ id }) => id === String(binding.objectId))
      if (previousDevice) return previousDevice
      throw error
    }
  }

  const boundDevices = getBindingsOfType(BINDING.DEVICE)
  const [pets, devices] = await Promise.all([
    Promise.all(getBindingsOfType(BINDING.PET).map(toSpacePet)),
    Promise.all(boundDevices.map(loadDeviceOrKeepPrevious)),
  ])
  return { ...reply, data: { pets, devices: devices.filter((one) => !!one), deviceCount: boundDevices.length } }
}
