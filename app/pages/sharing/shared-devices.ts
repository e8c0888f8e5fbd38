import { BINDING } from '../../data/general/codes'
import { getSpaceDevices, type SpaceBinding } from '../../data/spaces/space'
import { $staticUrl } from '../../services/environment'
import { hasSucceeded } from '../../services/reply'

/** A device in a space that can be shared with other users. */
export interface SharedDevice {
  id: string
  name: string
  /** URL of the picture, or "" if there is none. */
  icon: string
}

export const toSharedDevices = (bindings: SpaceBinding[] | null | undefined): SharedDevice[] =>
  (bindings ?? [])
    .filter(({ objectType }) => objectType === BINDING.DEVICE)
    .map(({ objectId, objectName, objectIcon }) => ({
      id: String(objectId),
      name: objectName || '未命名设备',
      icon: $staticUrl(objectIcon),
    }))

/**
 * Returns the ids of all devices in a space except the allowed ones. Loads the devices again, so that a device that was
 * just added to the space is not shared by accident.
 */
export async function getExcludedDeviceIds(spaceId: number, allowedDevices: SharedDevice[]): Promise<string[]> {
  const bindings = await getSpaceDevices(spaceId)
  if (!hasSucceeded(bindings)) throw bindings
  const allowedIds = new Set(allowedDevices.map(({ id }) => id))
  return toSharedDevices(bindings.data)
    .map(({ id }) => id)
    .filter((id) => !allowedIds.has(id))
}
