import { storage } from '../../../shell/storage'

/** The pet and the space that the space page shows. An id is "" while it is unknown. */
export interface PetAndSpaceIds {
  petId: string
  spaceId: string
}

/**
 * Storage key of the devices that the user has selected for the cards of a space page. Only the choices for one space
 * are stored, the last one in which the user selected a device.
 */
const CHOICES_KEY = 'component_device_selections'

/** Returns the device ids that the user has selected in a space, by card id. */
export function readSelectedDevices({ petId, spaceId }: PetAndSpaceIds): Record<string, string> {
  const saved = storage.get<Record<string, unknown> | null>(CHOICES_KEY)
  // Ids are compared as text, because the stored ones may be numbers.
  if (!saved || String(saved.petId) !== petId || String(saved.spaceId) !== spaceId) return {}
  const deviceFields = Object.entries(saved).filter(([key, id]) => key.endsWith('DeviceId') && id)
  return Object.fromEntries(deviceFields.map(([key, id]) => [key.replace(/DeviceId$/, ''), String(id)]))
}

/** Stores the devices that the user has selected in a space. */
export function saveSelectedDevices({ petId, spaceId }: PetAndSpaceIds, deviceIdsByCard: Record<string, string>): void {
  const deviceFields = Object.entries(deviceIdsByCard).map(([card, id]) => [`${card}DeviceId`, id])
  storage.trySet(CHOICES_KEY, { petId, spaceId, ...Object.fromEntries(deviceFields), timestamp: Date.now() })
}
