import { shallowReactive } from 'vue'
import { isYes } from '../../data/general/codes'
import { getHomeCards } from '../../data/spaces/home-cards'
import type { PetRecord } from '../../data/pets/pet'
import { readingsOf, type SpaceReading, type SpaceRecord } from '../../data/spaces/space'
import { getUserInfo, onSessionEnd } from '../../services/session'
import { storage } from '../../shell/storage'
import type { DeviceRecord } from '../../data/devices/device'

/** A pet as the page lists it. */
export interface SpacePet {
  id: number | string
  name: string
  /** Empty without a picture. */
  avatar: string
  varietyName: string
  catatoryName: string
}

/** What the page knows of its space. A pet's page shows the space in which the pet lives. */
export interface SpaceState {
  /** Ids are empty while unknown. */
  petId: string
  petInfo: Partial<PetRecord>
  spaceId: string
  spaceInfo: Partial<SpaceRecord>
  /** Readings of the space's devices. */
  spaceDeviceProperties: readonly SpaceReading[]
  spacePetList: readonly SpacePet[]
  /** Devices that live here, whether or not their records could be read; null while unknown. */
  deviceCount: number | null
  /** The first load takes a while. */
  isPageLoading: boolean
  /** What lives here is being read. */
  isFilling: boolean
  /** The backend answered, but not with a space. */
  spaceLoadError: boolean
  /** Why there is no space to show; empty while there may be one. */
  noSpaceReason: '' | 'space_deleted' | 'pet_deleted'
}

export const newSpaceState = () =>
  shallowReactive<SpaceState>({
    petId: '',
    petInfo: {},
    spaceId: '',
    spaceInfo: {},
    spaceDeviceProperties: [],
    spacePetList: [],
    deviceCount: null,
    isPageLoading: false,
    isFilling: false,
    spaceLoadError: false,
    noSpaceReason: '',
  })

// ---- The last truth ----------------------------------------------------------------------------------------------

type KnownSpace = Pick<SpaceState, 'spaceInfo' | 'spaceDeviceProperties' | 'spacePetList' | 'deviceCount'> & {
  devices: readonly DeviceRecord[]
}

/** Spaces that were open since the user signed in: the next page of one begins with what the last page knew. */
const known = new Map<string, KnownSpace>()
onSessionEnd(() => known.clear())

export function rememberSpace(space: SpaceState, devices: readonly DeviceRecord[]): void {
  const { spaceInfo, spaceDeviceProperties, spacePetList, deviceCount } = space
  known.set(space.spaceId, { spaceInfo, spaceDeviceProperties, spacePetList, deviceCount, devices })
}

/** The space as the home tab last showed it. */
const homeCardOf = (spaceId: string) => getHomeCards()?.find((card) => String(card?.id) === spaceId)

/** Shows what is known of the space before it is asked for; returns its devices. */
export function recallSpace(space: SpaceState): readonly DeviceRecord[] {
  const { devices = [], ...rest } = known.get(space.spaceId) ?? {}
  Object.assign(space, rest)
  const card = homeCardOf(space.spaceId)
  if (card) {
    if (!space.spaceInfo.id) space.spaceDeviceProperties = readingsOf(card)
    space.spaceInfo = { ...space.spaceInfo, ...card }
  }
  return devices
}

// ---- What an answer means ----------------------------------------------------------------------------------------

function currentUser(): string {
  const { id, userId, memberId } = getUserInfo<Record<string, unknown>>() ?? {}
  return String(storage.get('user_id') || id || userId || memberId || '')
}

/** Any one sign is enough: what belongs to somebody else is not offered as one's own. */
function isGuestIn(record: SpaceRecord & { creatorId?: unknown; createUserId?: unknown }): boolean {
  const owner = String(record.creator || record.creatorId || record.createUserId || '')
  const user = currentUser()
  const isStranger = !!user && !!owner && user !== owner
  return isStranger || isYes(record.isInvited) || !!homeCardOf(String(record.id))?.isInvited
}

export function takeSpaceRecord(space: SpaceState, record: SpaceRecord): void {
  space.spaceInfo = { ...space.spaceInfo, ...record, isInvited: isGuestIn(record) }
  space.spaceDeviceProperties = readingsOf(record)
  space.spaceLoadError = false
  space.noSpaceReason = ''
}
