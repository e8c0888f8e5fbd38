import { PET_SPACE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import {
  treatGoneAsDeleted,
  RequestFailure,
  hasSucceeded,
  type ApiResponse,
  type PageQuery,
  type PageResult,
} from '../../services/reply'
import { request } from '../../services/request'
import { getUserInfo } from '../../services/session'
import { createLatestOnlyQueue } from '../../services/latest-only-queue'
import { BINDING, isYes, type BindingType } from '../general/codes'
import type { BindableDevice, DeviceState } from '../devices/device'
import { storage } from '../../shell/storage'
import { rememberTimeZone, type WithTimeZone } from '../general/backend-time-zone'
import { validatePageQuery } from '../general/page-query'

/** Type of a space: 1 for animals, 2 for plants. */
export type SpaceKind = 1 | 2

/** The latest value that a device in the space has measured. */
export interface SpaceReading {
  property: string
  propertyName?: string
  value?: unknown
  unit?: string
  type?: string
  state?: string | { value: string }
  deviceId?: string
}

/** A place where pets live, such as a tank, a terrarium, a cage or a balcony with plants. */
export interface SpaceRecord {
  id: number
  name: string
  description?: string
  type: SpaceKind
  catatoryId: number
  catatoryName: string
  spaceTemplateId: number | null
  spaceTemplateName?: string
  /** URL of the cover picture. Equal to `defaultSpaceImg` if the owner hasn't chosen one. */
  spaceImag: string
  defaultSpaceImg: string
  /** URL of a cartoon picture of a pet. The app draws it over the cover, where users can drag it. */
  spaceCartoonImag: string
  isFavorite: 0 | 1
  isInvited: boolean
  /** User id of the owner. */
  creator: string | number
  viewMode?: 'cartoon' | 'real'
  isAllOffline: boolean
  deviceCount?: number
  /** Number of pets, including plants. */
  petCount?: number
  /**
   * The latest readings of the devices in the space. For an offline device, the list contains the last known readings
   * or null.
   */
  topicProp: (SpaceReading | null)[]
  createTime: number | string
}

/** A pet, device or product that belongs to a space. The type in `objectType` decides which fields are set. */
export interface SpaceBinding {
  objectType: BindingType
  objectId: string | number
  objectName: string
  objectIcon?: string
  productId?: string
  /** Online state of a device. */
  status?: DeviceState
  cartoonImg?: string
  avatar?: string
  /** Used if `avatar` is empty. */
  avatarUrl?: string
  varietyName?: string
  catatoryName?: string
  sex?: number
  birthday?: string
}

// ---- Values of a space record -------------------------------------------------------------------------------------

/**
 * Returns the URL of a picture, or an empty text if there is none. Some records contain the text "null" or "undefined"
 * instead of a URL.
 */
const toImageUrl = (value: unknown) => {
  const text = typeof value === 'string' ? value.trim() : ''
  return text === 'null' || text === 'undefined' ? '' : text
}

/** Whether the space belongs to another user, who shares it with this user. */
export function isSharedByOtherUser(space: Partial<Pick<SpaceRecord, 'isInvited' | 'creator'>>): boolean {
  if (space.isInvited !== undefined) return isYes(space.isInvited)
  const user = getUserInfo()?.id ?? storage.get('user_id')
  return !!user && !!space.creator && String(user) !== String(space.creator)
}

export const isFavorite = (space: Pick<SpaceRecord, 'isFavorite'>): boolean => isYes(space.isFavorite)

type Covers = Pick<SpaceRecord, 'spaceImag' | 'defaultSpaceImg'>
const BUILT_IN_COVER = '/static/cat/2.png'

/** Returns the URL of the space's cover. A second URL is the fallback if the first picture can't be loaded. */
export function getCoverUrls({ spaceImag, defaultSpaceImg }: Covers): string[] {
  const covers = [toImageUrl(spaceImag), toImageUrl(defaultSpaceImg)].filter(Boolean)
  return covers.length ? [...new Set(covers)] : [BUILT_IN_COVER]
}

/**
 * Whether the owner has chosen the cover, and can therefore remove it. Pictures of the app and logos of the backend
 * don't count.
 */
export function hasOwnCover({ spaceImag, defaultSpaceImg }: Covers): boolean {
  const cover = toImageUrl(spaceImag)
  return !!cover && cover !== toImageUrl(defaultSpaceImg) && !cover.startsWith('/static/') && !cover.includes('logo_')
}

/** Returns the URL of the pet picture that is drawn over the cover. Empty if there is none. */
export const getCartoonUrl = ({
  viewMode,
  spaceCartoonImag,
}: Pick<SpaceRecord, 'viewMode' | 'spaceCartoonImag'>): string =>
  viewMode === 'real' ? '' : toImageUrl(spaceCartoonImag)

/** Returns the latest readings of a space. If all devices are offline, all readings are marked as offline. */
export const getSpaceReadings = ({ topicProp, isAllOffline }: Partial<SpaceRecord>): SpaceReading[] =>
  (topicProp ?? []).flatMap((reading) =>
    reading?.property ? { ...reading, state: isAllOffline ? 'offline' : reading.state } : [],
  )

/** Whether a reading is outdated, because its device is offline. */
export const isOutdatedReading = ({ state }: SpaceReading): boolean =>
  ['offline', 'notActive'].includes(typeof state === 'object' ? state.value : (state ?? ''))

const isRunningTimeReading = ({ propertyName }: SpaceReading) => propertyName === '运行时间'

const TIME_UNITS: [name: string, seconds: number][] = [
  ['天', 86_400],
  ['小时', 3600],
  ['分', 60],
  ['秒', 1],
]

/**
 * Formats how long a device has been running. Seconds become a text with the two largest units, such as "1小时5分" (1
 * hour 5 minutes). Returns the value of any other reading unchanged.
 */
export function formatRuntimeValue(reading: SpaceReading, secondsOrOtherValue: unknown): unknown {
  if (!isRunningTimeReading(reading) || reading.unit !== 's') return secondsOrOtherValue
  const seconds = Number.parseInt(String(secondsOrOtherValue)) || 0
  if (seconds < 60) return seconds
  const largest = TIME_UNITS.findIndex(([, size]) => seconds >= size)
  const [[name, size], [nextName, nextSize]] = TIME_UNITS.slice(largest)
  const rest = Math.floor((seconds % size) / nextSize)
  return `${Math.floor(seconds / size)}${name}${rest ? `${rest}${nextName}` : ''}`
}

/** Formats the name, the value and the unit of a reading. */
export const formatReading = (reading: SpaceReading) => ({
  label: reading.propertyName || reading.property,
  value: String(formatRuntimeValue(reading, reading.value ?? '--')),
  unit: isRunningTimeReading(reading) ? '' : (reading.unit ?? ''),
})

// ---- Requests -----------------------------------------------------------------------------------------------------

/** Lists the user's own spaces and the spaces that others share with the user. */
export const listSpaces = (query: PageQuery & { catatoryType?: SpaceKind; catatoryId?: number }) =>
  request<PageResult<SpaceRecord>>({ url: PET_SPACE.PAGE, data: query })

/** Lists the user's own spaces, without those that others share. The reply is an array, not a `PageResult`. */
export async function getMySpacePage(pageQuery: PageQuery & { type?: SpaceKind }) {
  validatePageQuery(pageQuery)
  return request<SpaceRecord[]>({ url: PET_SPACE.GET_MY_SPACE, data: pageQuery })
}

/** Lists the user's own spaces that are suitable for a category of pets. The reply is an array, not a `PageResult`. */
export const listSpacesSuitableForPet = (query: PageQuery & { catatoryId: number; spaceTemplateId?: number }) =>
  request<SpaceRecord[]>({ url: PET_SPACE.GETSHARE, data: query })

/** Lists the pets, devices and products that belong to a space. */
export async function getSpaceDevices(spaceId: number | string) {
  if (!spaceId) throw new Error('spaceId 参数必需')
  return request<SpaceBinding[]>({ url: PET_SPACE.GET_BIND, data: { spaceId } })
}

export async function getSpace(id: number | string) {
  const reply = await request<SpaceRecord & WithTimeZone>({ url: PET_SPACE.GET, data: { id } })
  rememberTimeZone(reply.data)
  return reply
}

/** Changes only the given fields of a space. */
export const updateSpace = (changes: Partial<SpaceRecord> & Pick<SpaceRecord, 'id'>) =>
  request({ url: PET_SPACE.UPDATE, method: 'PUT', data: changes })

/**
 * Changes the cover of a space. The request also contains the name and the category. They are loaded first, because
 * they may have been changed on another phone.
 */
export async function updateSpaceCover(spaceId: number, coverUrl: string) {
  const { name, catatoryId } = (await getSpace(spaceId)).data ?? {}
  return updateSpace({ id: spaceId, name, catatoryId, spaceImag: coverUrl })
}

export const deleteSpace = (id: number | string) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_SPACE.DELETE, { id }), method: 'DELETE' }))

/** Lists the pets in a space, including plants. */
export const listPetsInSpace = (spaceId: number | string) =>
  request<SpaceBinding[]>({ url: PET_SPACE.GET_BIND, data: { spaceId, objectType: BINDING.PET } })

/** Copies the cartoon picture of a pet to a space. */
export const copyPetCartoonToSpace = (spaceId: number | string, petId: number | string) =>
  request({ url: fillPath(PET_SPACE.UPDATE_CARTOON, { spaceId, petId }), method: 'PUT' })

const sendLatest = createLatestOnlyQueue<ApiResponse>()
/** Adds a space to the user's favourites or removes it from them. After several quick taps only the last one counts. */
export const setSpaceFavorite = (spaceId: number | string, isFavorite: boolean) =>
  sendLatest(String(spaceId), () =>
    request({ url: fillPath(PET_SPACE.FAVORITE, { spaceId, isFavorite: isFavorite ? 1 : 0 }), method: 'POST' }),
  )

/** Ends the user's access to a space that somebody else shares. */
export const leaveSharedSpace = (spaceId: number | string) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_SPACE.INVITED_DELETE, { spaceId }), method: 'POST' }))

// Ids are sent as text, because a long id would be rounded if it were a number.
const buildBindingRequest = (spaceId: number | string, objectType: BindingType, objectId: number | string) => ({
  spaceId: String(spaceId),
  objectId: String(objectId),
  objectType,
})

/** Adds a pet or device to a space. It must not belong to another space. */
export const addObjectToSpace = (spaceId: number | string, objectType: BindingType, objectId: number | string) =>
  request({ url: PET_SPACE.CREATE_BIND, method: 'POST', data: buildBindingRequest(spaceId, objectType, objectId) })

/** Moves a pet to a space. It may belong to another space. */
export async function movePetToSpace(spaceId: number | string, petId: number | string): Promise<ApiResponse> {
  const data = buildBindingRequest(spaceId, BINDING.PET, petId)
  // This request is rejected if the pet belongs to another space. That isn't an error here, because the next request
  // moves the pet.
  const reply = await request({ url: PET_SPACE.CREATE_BIND, method: 'POST', data, isQuiet: true }).catch((error) => {
    if (error instanceof RequestFailure && error.statusCode === 200) return null
    throw error
  })
  return hasSucceeded(reply) ? reply : request({ url: PET_SPACE.UPDATE_BIND, method: 'PUT', data })
}

export const removeObjectFromSpace = (spaceId: number | string, objectType: BindingType, objectId: number | string) =>
  request({ url: PET_SPACE.DELETE_BIND, method: 'DELETE', data: buildBindingRequest(spaceId, objectType, objectId) })

/** Lists the user's devices that don't belong to a space yet. */
export const listDevicesToAddToSpace = (spaceId: number | string) =>
  request<BindableDevice[]>({ url: PET_SPACE.GET_DEVICE_FOR_BIND, data: { spaceId } })
