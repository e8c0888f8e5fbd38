import { storage } from '../../../shell/storage'

/** Both ids are empty while unknown. */
export interface Place {
  petId: string
  spaceId: string
}

/** One record: that of the last space in which something was chosen. */
const SELECTIONS = 'component_device_selections'

/** Card → the device that the user chose for it in this space. */
export function recallChoices({ petId, spaceId }: Place): Record<string, string> {
  const saved = storage.get<Record<string, unknown> | null>(SELECTIONS)
  // Ids that were stored as numbers mean the same pet and space.
  if (!saved || String(saved.petId) !== petId || String(saved.spaceId) !== spaceId) return {}
  const choices = Object.entries(saved).filter(([key, id]) => key.endsWith('DeviceId') && id)
  return Object.fromEntries(choices.map(([key, id]) => [key.replace(/DeviceId$/, ''), String(id)]))
}

export function saveChoices(place: Place, choices: Record<string, string>): void {
  const devices = Object.entries(choices).map(([card, id]) => [`${card}DeviceId`, id])
  storage.trySet(SELECTIONS, { ...place, ...Object.fromEntries(devices), timestamp: Date.now() })
}
