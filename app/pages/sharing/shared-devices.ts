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

export const devicesAmong = (bindings: SpaceBinding[] | null | undefined): SharedDevice[] =>
  (bindings ?? [])
    .filter(({ objectType }) => objectType === BINDING.DEVICE)
    .map(({ objectId, objectName, objectIcon }) => ({
      id: String(objectId),
      name: objectName || '未命名设备',
      icon: $staticUrl(objectIcon),
    }))

/** Ids of all devices of a space but those that others may use: also of one that moved in while its owner chose. */
export async function withheldIn(spaceId: number, granted: SharedDevice[]): Promise<string[]> {
  const bindings = await getSpaceDevices(spaceId)
  if (!hasSucceeded(bindings)) throw bindings
  const open = new Set(granted.map(({ id }) => id))
  return devicesAmong(bindings.data)
    .map(({ id }) => id)
    .filter((id) => !open.has(id))
}
