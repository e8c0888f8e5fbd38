import { BINDING } from '../../data/general/codes'
import { getSpaceDevices, type SpaceBinding } from '../../data/spaces/space'
import { $staticUrl } from '../../services/environment'
import { hasSucceeded } from '../../services/reply'

/** A device of a space that others may, or may not, use. */
export interface SharedDevice {
  id: string
  name: string
  /** Empty without a picture. */
  icon: string
}

export const getDevices = (bindings: SpaceBinding[] | null | undefined): SharedDevice[] =>
  (bindings ?? [])
    .filter(({ objectType }) => objectType === BINDING.DEVICE)
    .map(({ objectId, objectName, objectIcon }) => ({
      id: String(objectId),
      name: objectName || '未命名设备',
      icon: $staticUrl(objectIcon),
    }))

/** Ids of all devices of a space but those that others may use: also of one that moved in while its owner chose. */
export async function getExcludedDeviceIds(spaceId: number, allowedDevices: SharedDevice[]): Promise<string[]> {
  const bindings = await getSpaceDevices(spaceId)
  if (!hasSucceeded(bindings)) throw bindings
  const allowedIds = new Set(allowedDevices.map(({ id }) => id))
  return getDevices(bindings.data)
    .map(({ id }) => id)
    .filter((id) => !allowedIds.has(id))
}
