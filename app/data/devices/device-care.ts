import { CONSUMABLE_RECORD, DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { getMySpacePage } from '../spaces/space'
import { getDevice, stateOf, type DeviceRecord } from './device'

/** A device in the list of a user's devices. */
export interface ListedDevice extends DeviceRecord {
  /** Absent when nobody knows it. */
  firmwareVersion?: string
  /** When it went offline, in words. */
  offlineTimeDate?: string
  /** The space that it is bound to, where the user may see it. */
  spaceName?: string
}

/** As the backend sends it: some records name the device or its firmware in another field. */
type SentDevice = Partial<Pick<ListedDevice, 'id' | 'firmwareVersion'>> &
  Omit<DeviceRecord, 'id'> & { deviceId?: string; version?: string }

/** An update that a device can have; without both there is none. */
export interface FirmwareUpdate {
  taskId?: string
  versionCode?: string
}

export const STATE_LABELS = {
  online: '在线',
  offline: '离线',
  notActive: '未激活',
  unknown: '未知',
}
/** What a record says of its device, as a key of the labels. */
export function knownState({ state }: Partial<Pick<DeviceRecord, 'state'>>): keyof typeof STATE_LABELS {
  const known = state && stateOf({ state })
  return known && known in STATE_LABELS ? known : 'unknown'
}

/** All devices of the user. */
export const listDevices = ({ pageNo, pageSize }: PageQuery) =>
  request<{ data: SentDevice[]; total: number }>({
    url: DEVICE.QUERY,
    method: 'POST',
    // This endpoint counts pages from 0.
    data: { pageIndex: pageNo - 1, pageSize },
  })

/** A property's value as text; some come wrapped in a record. */
function valueText(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'object') return String(value)
  const inner = (value as { value?: unknown }).value
  return String(inner ?? JSON.stringify(value))
}

type Told = Map<string, string>

async function firmwareOf(ids: string[]): Promise<Told> {
  const { data } = await request<{ deviceId?: string; prop?: { deviceId?: string; value?: unknown } }[]>({
    url: DEVICE.PROPERTY_BATCH_QUERY,
    method: 'POST',
    data: ids.map((deviceId) => ({ deviceId, prop: 'firmware_version_name' })),
  })
  const versions = (data ?? []).map(
    ({ deviceId, prop }) => [String(deviceId ?? prop?.deviceId), valueText(prop?.value)] as const,
  )
  return new Map(versions.filter(([, version]) => version))
}

async function offlineTimesOf(ids: string[]): Promise<Told> {
  const { data } = await request<{ id: string | number; offlineTimeDate?: string }[]>({
    url: DEVICE.STATE_DETAIL,
    method: 'POST',
    data: ids,
  })
  return new Map((data ?? []).map(({ id, offlineTimeDate }) => [String(id), offlineTimeDate ?? '']))
}

async function spaceNames(): Promise<Told> {
  const { data } = await getMySpacePage({ pageNo: 1, pageSize: 100 })
  return new Map((data ?? []).map(({ id, name }) => [String(id), name]))
}

const idOf = ({ id, deviceId }: SentDevice) => String(id ?? deviceId ?? '')

/** Devices as the list shows them before it knows more. */
export const asListed = (devices: SentDevice[]): ListedDevice[] =>
  devices.map(({ firmwareVersion, version, ...device }) => {
    const known = firmwareVersion || version
    return { ...device, id: idOf(device), ...(known && { firmwareVersion: known }) }
  })

/** What other calls tell of these devices, all of them at once. Where one fails, the list does without. */
export async function detailsOf(devices: ListedDevice[]) {
  const ids = [...new Set(devices.map(({ id }) => id).filter(Boolean))]
  const ask = (question: typeof firmwareOf) =>
    ids.length ? withoutErrorToasts(() => question(ids)).catch((): Told => new Map()) : new Map<string, string>()
  const [versions, offlineTimes, spaces] = await Promise.all([ask(firmwareOf), ask(offlineTimesOf), ask(spaceNames)])
  return devices.map(({ id, firmwareVersion, spaceId }) => ({
    id,
    firmwareVersion: versions.get(id) ?? firmwareVersion,
    offlineTimeDate: offlineTimes.get(id),
    spaceName: spaces.get(String(spaceId)),
  }))
}

export const renameDevice = (deviceId: string, deviceName: string) =>
  request({ url: fillPath(DEVICE.RENAME, { deviceId, deviceName }), method: 'POST' })

/** Takes the device out of the account, with its scenes and its history. */
export const deleteDevice = (deviceId: string) =>
  treatGoneAsDeleted(request({ url: fillPath(DEVICE.DELETE, { deviceId }), method: 'POST' }))

/** From now on the filters and other consumables of a new device are counted. The user has no part in it. */
export const createConsumableRecords = (deviceId: string, productId: string) =>
  withoutErrorToasts(() =>
    request({ url: CONSUMABLE_RECORD.INIT_DEVICE_RECORDS, method: 'POST', data: { deviceId, productId } }),
  )

/** Forgets when the filters and other consumables of a device were changed. The user has no part in it. */
export const deleteConsumableRecords = (deviceId: string) =>
  withoutErrorToasts(() =>
    request({ url: fillPath(CONSUMABLE_RECORD.DELETE_DEVICE_RECORDS, { deviceId }), method: 'DELETE' }),
  )

export const findUpdate = ({ id, productId, firmwareVersion }: ListedDevice) =>
  request<FirmwareUpdate>({
    url: fillPath(DEVICE.CHECK_UPDATE, { deviceId: id, productId, version: firmwareVersion }),
    method: 'POST',
  })

export const startUpdate = (deviceId: string, taskId: string) =>
  request({ url: DEVICE.CONFIRM_UPGRADE, method: 'POST', data: { deviceId, taskId } })

/**
 * One device, with its state from the call that knows the newest. A state that does not come, or in no known form, is
 * that of the device's record.
 */
export async function getDeviceWithState(id: string): Promise<ApiResponse<DeviceRecord>> {
  const state = withoutErrorToasts(() => request<DeviceRecord['state']>({ url: fillPath(DEVICE.STATE, { id }) }))
    .then((reply) => stateOf({ state: reply.data! }))
    .catch(() => null)
  const reply = await getDevice(id)
  const newest = await state
  if (reply.data && typeof newest === 'string' && newest) reply.data.state = newest
  return reply
}

/** What a device's product is called and looks like. Somebody waits for it who could do without. */
export const getProduct = (id: string) =>
  withoutErrorToasts(() =>
    request<{ name?: string; photoUrl?: string }>({ url: fillPath(DEVICE.GET_PRODUCT, { id }), timeout: 5000 }),
  )
