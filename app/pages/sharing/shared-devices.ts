import { BINDING } from '../../data/codes'
import type { SpaceBinding } from '../../data/space'
import { $staticUrl } from '../../services/environment'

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
