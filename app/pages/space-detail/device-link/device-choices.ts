import { storage } from '../../../shell/storage'

/** The pet and the space that the space page shows. An id is "" while it is unknown. */
export interface PageIds {
  petId: string
  spaceId: string
}

/**
 * Storage key of the devices that the user has selected for the cards of a space page. Only the choices for one space
 * are stored, the last one in which the user selected a device.
 */
const CHOICES_KEY = 'component_device_selections'

/** Returns the device ids that the user has selected in a space, by card id. */
export function readDeviceChoices({ petId, spaceId }: PageIds): Record<string, string> {
  const saved = storage.get<Record<string, unknown> | null>(CHOICES_KEY)
  // Ids are compared as text, because the stored ones may be numbers.
  if (!saved || String(saved.petId) !== petId || String(saved.spaceId) !== spaceId) return {}
  const choices = Object.entries(saved).filter(([key, id]) => key.endsWith('DeviceId') && id)
  return Object.fromEntries(choices.map(([key, id]) => [key.replace(/DeviceId$/, ''), String(id)]))
}

export function saveDeviceChoices(pageIds: PageIds, choices: Record<string, string>): void {
  const deviceFields = Object.entries(choices).map(([card, id]) => [`${card}DeviceId`, id])
  storage.trySet(CHOICES_KEY, { ...pageIds, ...Object.fromEntries(deviceFields), timestamp: Date.now() })
}
