import { getDevice, type DeviceRecord } from '../../data/devices/device'
import { BINDING, type BindingType } from '../../data/general/codes'
import { getPet } from '../../data/pets/pet'
import { getSpaceDevices, type SpaceBinding } from '../../data/spaces/space'
import { $staticUrl } from '../../services/environment'
import { RequestFailure, succeeded, type ApiResponse } from '../../services/reply'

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

const pictureOf = (petId: SpacePet['id']) =>
  getPet(petId).then(
    ({ data }) => data?.avatar || data?.cartoonImg,
    () => '',
  )

/** Most bindings tell all that the page needs; for the others it asks the pet's or the device's own record. */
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
    const avatar = (cartoonImg || pet.avatar) ?? (before?.pets.find((one) => one.id === id)?.avatar || pictureOf(id))
    return { id, name: objectName || '未知宠物', avatar: $staticUrl(await avatar), varietyName, catatoryName }
  }

  /** Undefined for one that may not be read any more; one that only could not be read stays as it was. */
  async function readDevice(binding: SpaceBinding): Promise<DeviceRecord | undefined> {
    const { objectId, objectName: name, productId, status: state } = binding
    const id = String(objectId)
    if (productId && state) return { id, name, productId, productName: '', state }
    try {
      const device = await getDevice(id)
      return succeeded(device) ? device.data : undefined
    } catch (failure) {
      if (failure instanceof RequestFailure) return undefined
      const known = before?.devices.find((one) => one.id === id)
      if (known) return known
      throw failure
    }
  }

  const boundDevices = bound(BINDING.DEVICE)
  const [pets, devices] = await Promise.all([
    Promise.all(bound(BINDING.PET).map(readPet)),
    Promise.all(boundDevices.map(readDevice)),
  ])
  return { ...reply, data: { pets, devices: devices.filter((one) => !!one), deviceCount: boundDevices.length } }
}
