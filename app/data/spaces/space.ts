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
import { createLatestSender } from '../../services/latest-sender'
import { BINDING, isYes, type BindingType } from '../general/codes'
import type { BindableDevice, DeviceState } from '../devices/device'
import { storage } from '../../shell/storage'
import { hearZone, type TellsZone } from '../general/home-clock'
import { checkPage } from '../general/page-query'

/** Kinds of space, and of the pets that live there. */
export type SpaceKind = 1 | 2

/** One of the latest readings shown with a space. */
export interface SpaceReading {
  property: string
  propertyName?: string
  value?: unknown
  unit?: string
  type?: string
  state?: string | { value: string }
  deviceId?: string
}

/** One habitat: a tank, a terrarium, a cage, a balcony. */
export interface SpaceRecord {
  id: number
  name: string
  description?: string
  type: SpaceKind
  catatoryId: number
  catatoryName: string
  spaceTemplateId: number | null
  spaceTemplateName?: string
  /** The cover; equal to `defaultSpaceImg` when the owner has chosen none. */
  spaceImag: string
  defaultSpaceImg: string
  /** A cut-out animal, drawn over the cover and draggable there. */
  spaceCartoonImag: string
  isFavorite: 0 | 1
  isInvited: boolean
  /** User id of the owner. */
  creator: string | number
  viewMode?: 'cartoon' | 'real'
  isAllOffline: boolean
  deviceCount?: number
  /** Plants included. */
  petCount?: number
  /** Empty without devices. A device that is offline has its last word, or null for each reading. */
  topicProp: (SpaceReading | null)[]
  createTime: number | string
}

/** Something bound to a space. Which fields are set depends on `objectType`. */
export interface SpaceBinding {
  objectType: BindingType
  objectId: string | number
  objectName: string
  objectIcon?: string
  productId?: string
  /** Whether a device can be reached. */
  status?: DeviceState
  cartoonImg?: string
  avatar?: string
  /** Stands in for an empty `avatar`. */
  avatarUrl?: string
  varietyName?: string
  catatoryName?: string
  sex?: number
  birthday?: string
}

// ---- What a record says -------------------------------------------------------------------------------------------

/** An address as it may be drawn; some records hold the words for nothing. */
const address = (value: unknown) => {
  const text = typeof value === 'string' ? value.trim() : ''
  return text === 'null' || text === 'undefined' ? '' : text
}

/** The space belongs to somebody else who shares it. */
export function isInvited(space: Partial<Pick<SpaceRecord, 'isInvited' | 'creator'>>): boolean {
  if (space.isInvited !== undefined) return isYes(space.isInvited)
  const user = getUserInfo()?.id ?? storage.get('user_id')
  return !!user && !!space.creator && String(user) !== String(space.creator)
}

export const isFavorite = (space: Pick<SpaceRecord, 'isFavorite'>): boolean => isYes(space.isFavorite)

type Covers = Pick<SpaceRecord, 'spaceImag' | 'defaultSpaceImg'>
const BUILT_IN_COVER = '/static/cat/2.png'

/** The space's cover, and after it what to show when that does not load. */
export function coversOf({ spaceImag, defaultSpaceImg }: Covers): string[] {
  const covers = [address(spaceImag), address(defaultSpaceImg)].filter(Boolean)
  return covers.length ? [...new Set(covers)] : [BUILT_IN_COVER]
}

/** The owner chose the cover, so it can be taken away again. Pictures of the app and the service's logos are no choice. */
export function hasOwnCover({ spaceImag, defaultSpaceImg }: Covers): boolean {
  const cover = address(spaceImag)
  return !!cover && cover !== address(defaultSpaceImg) && !cover.startsWith('/static/') && !cover.includes('logo_')
}

/** The pet to draw over the cover; empty for none. */
export const cartoonOf = ({
  viewMode,
  spaceCartoonImag,
}: Pick<SpaceRecord, 'viewMode' | 'spaceCartoonImag'>): string => (viewMode === 'real' ? '' : address(spaceCartoonImag))

/** The latest readings. */
export const readingsOf = ({ topicProp, isAllOffline }: Partial<SpaceRecord>): SpaceReading[] =>
  (topicProp ?? []).flatMap((reading) =>
    reading?.property ? { ...reading, state: isAllOffline ? 'offline' : reading.state } : [],
  )

/** Its device is offline and said so before. */
export const isOld = ({ state }: SpaceReading): boolean =>
  ['offline', 'notActive'].includes(typeof state === 'object' ? state.value : (state ?? ''))

const isRuntime = ({ propertyName }: SpaceReading) => propertyName === '运行时间'

const TIME_UNITS: [name: string, seconds: number][] = [
  ['天', 86_400],
  ['小时', 3600],
  ['分', 60],
  ['秒', 1],
]

/** Seconds of running time in their two largest units; any other value as it is. */
export function formatRuntimeValue(reading: SpaceReading, value: unknown): unknown {
  if (!isRuntime(reading) || reading.unit !== 's') return value
  const seconds = Number.parseInt(String(value)) || 0
  if (seconds < 60) return seconds
  const largest = TIME_UNITS.findIndex(([, size]) => seconds >= size)
  const [[name, size], [nextName, nextSize]] = TIME_UNITS.slice(largest)
  const rest = Math.floor((seconds % size) / nextSize)
  return `${Math.floor(seconds / size)}${name}${rest ? `${rest}${nextName}` : ''}`
}

/** A reading as it is shown. */
export const readingText = (reading: SpaceReading) => ({
  label: reading.propertyName || reading.property,
  value: String(formatRuntimeValue(reading, reading.value ?? '--')),
  unit: isRuntime(reading) ? '' : (reading.unit ?? ''),
})

// ---- Calls --------------------------------------------------------------------------------------------------------

/** The spaces that the user can see, own and shared ones. */
export const listSpaces = (query: PageQuery & { catatoryType?: SpaceKind; catatoryId?: number }) =>
  request<PageResult<SpaceRecord>>({ url: PET_SPACE.PAGE, data: query })

/** The user's own spaces, without those that others share; a plain list. */
export async function getMySpacePage(query: PageQuery & { type?: SpaceKind }) {
  checkPage(query)
  return request<SpaceRecord[]>({ url: PET_SPACE.GET_MY_SPACE, data: query })
}

/** The user's own spaces in which a pet of a category can live; a plain list. */
export const listSpacesForPet = (query: PageQuery & { catatoryId: number; spaceTemplateId?: number }) =>
  request<SpaceRecord[]>({ url: PET_SPACE.GETSHARE, data: query })

/** Everything that is bound to a space: pets, devices and products. */
export async function getSpaceDevices(spaceId: number | string) {
  if (!spaceId) throw new Error('spaceId 参数必需')
  return request<SpaceBinding[]>({ url: PET_SPACE.GET_BIND, data: { spaceId } })
}

export async function getSpace(id: number | string) {
  const reply = await request<SpaceRecord & TellsZone>({ url: PET_SPACE.GET, data: { id } })
  hearZone(reply.data)
  return reply
}

/** Changes what is given, and nothing else. */
export const updateSpace = (changes: Partial<SpaceRecord> & Pick<SpaceRecord, 'id'>) =>
  request({ url: PET_SPACE.UPDATE, method: 'PUT', data: changes })

/** Name and category go along with every new cover; another phone may have changed them. */
export async function updateCover(id: number, spaceImag: string) {
  const { name, catatoryId } = (await getSpace(id)).data ?? {}
  return updateSpace({ id, name, catatoryId, spaceImag })
}

export const deleteSpace = (id: number | string) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_SPACE.DELETE, { id }), method: 'DELETE' }))

/** Only the pets, plants included. */
export const listPetsInSpace = (spaceId: number | string) =>
  request<SpaceBinding[]>({ url: PET_SPACE.GET_BIND, data: { spaceId, objectType: BINDING.PET } })

/** Gives the space a copy of the pet's cartoon picture. */
export const takeCartoonFromPet = (spaceId: number | string, petId: number | string) =>
  request({ url: fillPath(PET_SPACE.UPDATE_CARTOON, { spaceId, petId }), method: 'PUT' })

const sendNewest = createLatestSender<ApiResponse>()
/** Marks a space as a favourite of the signed-in user only. Of several quick taps the last one counts. */
export const markFavorite = (spaceId: number | string, isFavorite: boolean) =>
  sendNewest(String(spaceId), () =>
    request({ url: fillPath(PET_SPACE.FAVORITE, { spaceId, isFavorite: isFavorite ? 1 : 0 }), method: 'POST' }),
  )

/** Gives up a space that somebody else shared. */
export const leaveSharedSpace = (spaceId: number | string) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_SPACE.INVITED_DELETE, { spaceId }), method: 'POST' }))

// Ids travel as text: a long one would be rounded as a number.
const bindingOf = (spaceId: number | string, objectType: BindingType, objectId: number | string) => ({
  spaceId: String(spaceId),
  objectId: String(objectId),
  objectType,
})

/** Takes a pet or device that lives nowhere into a space. */
export const bindToSpace = (...binding: Parameters<typeof bindingOf>) =>
  request({ url: PET_SPACE.CREATE_BIND, method: 'POST', data: bindingOf(...binding) })

/** Takes a pet into a space, also one that lives in another. */
export async function movePetToSpace(spaceId: number | string, petId: number | string): Promise<ApiResponse> {
  const data = bindingOf(spaceId, BINDING.PET, petId)
  // Its refusal says no more than that the pet has to move.
  const reply = await request({ url: PET_SPACE.CREATE_BIND, method: 'POST', data, isQuiet: true }).catch((failure) => {
    if (failure instanceof RequestFailure && failure.statusCode === 200) return null
    throw failure
  })
  return hasSucceeded(reply) ? reply : request({ url: PET_SPACE.UPDATE_BIND, method: 'PUT', data })
}

export const unbindFromSpace = (...binding: Parameters<typeof bindingOf>) =>
  request({ url: PET_SPACE.DELETE_BIND, method: 'DELETE', data: bindingOf(...binding) })

/** The user's devices that live in no space yet. */
export const listDevicesForBinding = (spaceId: number | string) =>
  request<BindableDevice[]>({ url: PET_SPACE.GET_DEVICE_FOR_BIND, data: { spaceId } })
