import { isOnline, type DeviceRecord } from '../../../data/device'
import { storage } from '../../../shell/storage'
import type { LinkHost, ModuleDeviceIds, ModuleName, SpaceDevices } from './types'

interface ModuleRules {
  /** Gets a device by itself when the space is loaded. */
  isFilled?: boolean
  /** Its choice outlives the visit. */
  isSaved?: boolean
  /** Its device is read every three seconds. */
  isTicked?: boolean
  /** Its device is loaded anew whenever the page comes back. */
  isReloaded?: boolean
  /** Without a device of its own it shows what the selected one reports. */
  followsSelected?: boolean
}

const CONTROL = { isFilled: true, isSaved: true, isTicked: true, isReloaded: true }

const MODULES: Record<ModuleName, ModuleRules> = {
  feeding: CONTROL,
  light: CONTROL,
  backLight: { isTicked: true, isReloaded: true, followsSelected: true },
  fan: CONTROL,
  filter: CONTROL,
  wave: CONTROL,
  pump: CONTROL,
  waterChange: { isFilled: true, followsSelected: true },
  temperature: {},
  switch: { isFilled: true, isSaved: true },
  function: { isFilled: true, isSaved: true },
  settings: { isFilled: true, isSaved: true, isReloaded: true },
}

export const MODULE_NAMES = Object.keys(MODULES) as ModuleName[]
export const keyOf = (module: ModuleName) => `${module}DeviceId` as const
const modulesThat = (rule: keyof ModuleRules) => MODULE_NAMES.filter((name) => MODULES[name][rule])

/** Cards whose device the user chooses and the phone remembers. */
export const CHOSEN_MODULES = modulesThat('isSaved')

export const newModuleDeviceIds = () =>
  Object.fromEntries(MODULE_NAMES.map((name) => [keyOf(name), ''])) as ModuleDeviceIds

/** The device whose reports a card shows. */
export const reportedDeviceOf = (module: ModuleName, devices: SpaceDevices): string =>
  devices[keyOf(module)] || (MODULES[module].followsSelected ? devices.selectedDeviceId : '')

/** Each device once, empty choices left out. */
export const devicesThat = (rule: 'isTicked' | 'isReloaded', devices: SpaceDevices): string[] => [
  ...new Set(
    modulesThat(rule)
      .map((name) => reportedDeviceOf(name, devices))
      .filter(Boolean),
  ),
]

// ---- What the phone remembers: one record each, of the last space in which something was chosen ------------------

const SELECTIONS = 'component_device_selections'
const MEMORY = 'pet_device_memory'

type Place = ReturnType<LinkHost['place']>

interface SavedPlace {
  petId: string | number
  spaceId: string | number
}

function recall<Record extends SavedPlace>(key: string, { petId, spaceId }: Place): Record | undefined {
  const saved = storage.get<Record | null>(key)
  // Ids that were stored as numbers mean the same pet and space.
  return saved && String(saved.petId) === petId && String(saved.spaceId) === spaceId ? saved : undefined
}

export function saveComponentDeviceSelections(place: Place, devices: SpaceDevices): void {
  const chosen = CHOSEN_MODULES.map((name) => [keyOf(name), devices[keyOf(name)]])
  const { selectedDeviceId } = devices
  storage.trySet(SELECTIONS, { ...place, selectedDeviceId, ...Object.fromEntries(chosen), timestamp: Date.now() })
}

/** Puts the cards back on the devices of the last visit, as far as they are online. True when it was this space. */
export function restoreComponentDeviceSelections(place: Place, devices: SpaceDevices): boolean {
  const saved = recall<SavedPlace & Partial<ModuleDeviceIds>>(SELECTIONS, place)
  if (!saved) return false
  for (const name of CHOSEN_MODULES) {
    const device = devices.spaceDevices.find(({ id }) => id === saved[keyOf(name)])
    if (isOnline(device)) devices[keyOf(name)] = device!.id
  }
  return true
}

export function rememberDevice(place: Place, { id, name }: DeviceRecord): void {
  storage.trySet(MEMORY, { ...place, deviceId: id, deviceName: name, timestamp: Date.now() })
}

// ---- Choosing ----------------------------------------------------------------------------------------------------

/** Chooses the page's device and one for every card without; true when choices of an earlier visit came back. */
export function chooseDevices(place: Place, devices: SpaceDevices): boolean {
  const { spaceDevices } = devices
  const find = (deviceId: string | undefined) => spaceDevices.find(({ id }) => id === deviceId)
  // A device that left the space takes its cards with it only while there is another to go to.
  for (const name of MODULE_NAMES) if (!find(devices[keyOf(name)])) devices[keyOf(name)] = ''

  const online = spaceDevices.find(isOnline)
  const remembered = recall<SavedPlace & { deviceId: string }>(MEMORY, place)?.deviceId
  const selected = find(remembered) ?? find(devices.selectedDeviceId) ?? online ?? spaceDevices[0]
  devices.selectedDeviceId = selected.id
  const first = isOnline(selected) ? selected : (online ?? selected)
  for (const name of modulesThat('isFilled')) devices[keyOf(name)] ||= first.id

  const wasRestored = restoreComponentDeviceSelections(place, devices)
  rememberDevice(place, selected)
  return wasRestored
}
