import { CONSUMABLE_RECORD, DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { getMySpacePage } from '../spaces/space'
import { getDevice, getDeviceState, type DeviceRecord } from './device'

/** A device in the list of the user's devices. */
export interface ListedDevice extends DeviceRecord {
  /** Missing if the version is unknown. */
  firmwareVersion?: string
  /** Text that says when the device went offline. */
  offlineTimeDate?: string
  /** Name of the space that the device belongs to. Missing if the user has no access to that space. */
  spaceName?: string
}

/**
 * A device as the backend sends it. Some records contain the id as `deviceId`, or the firmware version as `version`.
 */
type RawDevice = Partial<Pick<ListedDevice, 'id' | 'firmwareVersion'>> &
  Omit<DeviceRecord, 'id'> & { deviceId?: string; version?: string }

/** The available firmware update of a device. If one of the fields is missing, there is no update. */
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
/** Returns the state of a device as a key of `STATE_LABELS`. A missing or invalid state is "unknown". */
export function getDeviceStateOrUnknown({ state }: Partial<Pick<DeviceRecord, 'state'>>): keyof typeof STATE_LABELS {
  const deviceState = state && getDeviceState({ state })
  return deviceState && deviceState in STATE_LABELS ? deviceState : 'unknown'
}

/** Loads one page of the list of the user's devices. */
export const listDevices = ({ pageNo, pageSize }: PageQuery) =>
  request<{ data: RawDevice[]; total: number }>({
    url: DEVICE.QUERY,
    method: 'POST',
    // This endpoint counts pages from 0.
    data: { pageIndex: pageNo - 1, pageSize },
  })

/** Converts the value of a property to text. Some values are wrapped in an object with the field `value`. */
function formatPropertyValue(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'object') return String(value)
  const inner = (value as { value?: unknown }).value
  return String(inner ?? JSON.stringify(value))
}

type TextsById = Map<string, string>

async function fetchFirmwareVersions(deviceIds: string[]): Promise<TextsById> {
  const { data } = await request<{ deviceId?: string; prop?: { deviceId?: string; value?: unknown } }[]>({
    url: DEVICE.PROPERTY_BATCH_QUERY,
    method: 'POST',
    data: deviceIds.map((deviceId) => ({ deviceId, prop: 'firmware_version_name' })),
  })
  const idsWithVersion = (data ?? []).map(
    ({ deviceId, prop }) => [String(deviceId ?? prop?.deviceId), formatPropertyValue(prop?.value)] as const,
  )
  return new Map(idsWithVersion.filter(([, version]) => version))
}

async function fetchOfflineTimes(deviceIds: string[]): Promise<TextsById> {
  const { data } = await request<{ id: string | number; offlineTimeDate?: string }[]>({
    url: DEVICE.STATE_DETAIL,
    method: 'POST',
    data: deviceIds,
  })
  return new Map((data ?? []).map(({ id, offlineTimeDate }) => [String(id), offlineTimeDate ?? '']))
}

async function fetchSpaceNames(): Promise<TextsById> {
  const { data } = await getMySpacePage({ pageNo: 1, pageSize: 100 })
  return new Map((data ?? []).map(({ id, name }) => [String(id), name]))
}

const getDeviceId = ({ id, deviceId }: RawDevice) => String(id ?? deviceId ?? '')

/** Converts devices for the list. `fetchDeviceDetails()` loads the details later. */
export const toListedDevices = (devices: RawDevice[]): ListedDevice[] =>
  devices.map(({ firmwareVersion, version, ...device }) => {
    const knownVersion = firmwareVersion || version
    return { ...device, id: getDeviceId(device), ...(knownVersion && { firmwareVersion: knownVersion }) }
  })

/**
 * Loads firmware versions, offline times and space names for a list of devices. If one of the requests fails, its data
 * is missing in the result.
 */
export async function fetchDeviceDetails(devices: ListedDevice[]) {
  const ids = [...new Set(devices.map(({ id }) => id).filter(Boolean))]
  /** Returns an empty map if there are no devices or the request fails. */
  const fetchDetailsOrEmptyMap = (fetchDetails: (deviceIds: string[]) => Promise<TextsById>) =>
    ids.length
      ? withoutErrorToasts(() => fetchDetails(ids)).catch((): TextsById => new Map())
      : new Map<string, string>()
  const [versions, offlineTimes, spaces] = await Promise.all([
    fetchDetailsOrEmptyMap(fetchFirmwareVersions),
    fetchDetailsOrEmptyMap(fetchOfflineTimes),
    fetchDetailsOrEmptyMap(fetchSpaceNames),
  ])
  return devices.map(({ id, firmwareVersion, spaceId }) => ({
    id,
    firmwareVersion: versions.get(id) ?? firmwareVersion,
    offlineTimeDate: offlineTimes.get(id),
    spaceName: spaces.get(String(spaceId)),
  }))
}

export const renameDevice = (deviceId: string, deviceName: string) =>
  request({ url: fillPath(DEVICE.RENAME, { deviceId, deviceName }), method: 'POST' })

/** Removes a device from the user's account, and deletes its scenes and its history. */
export const deleteDevice = (deviceId: string) =>
  treatGoneAsDeleted(request({ url: fillPath(DEVICE.DELETE, { deviceId }), method: 'POST' }))

/**
 * Starts to count the remaining days of the filters and other consumable parts of a new device. Shows no error toasts,
 * because the app does this without being asked.
 */
export const createConsumableRecords = (deviceId: string, productId: string) =>
  withoutErrorToasts(() =>
    request({ url: CONSUMABLE_RECORD.INIT_DEVICE_RECORDS, method: 'POST', data: { deviceId, productId } }),
  )

/**
 * Deletes the records about the filters and other consumable parts of a device. Shows no error toasts, because the app
 * does this without being asked.
 */
export const deleteConsumableRecords = (deviceId: string) =>
  withoutErrorToasts(() =>
    request({ url: fillPath(CONSUMABLE_RECORD.DELETE_DEVICE_RECORDS, { deviceId }), method: 'DELETE' }),
  )

export const findFirmwareUpdate = ({ id, productId, firmwareVersion }: ListedDevice) =>
  request<FirmwareUpdate>({
    url: fillPath(DEVICE.CHECK_UPDATE, { deviceId: id, productId, version: firmwareVersion }),
    method: 'POST',
  })

export const startFirmwareUpdate = (deviceId: string, taskId: string) =>
  request({ url: DEVICE.CONFIRM_UPGRADE, method: 'POST', data: { deviceId, taskId } })

/**
 * Loads a device with its current state, which comes from a second request. If that request fails or returns no valid
 * state, uses the state in the record of the device.
 */
export async function getDeviceWithState(id: string): Promise<ApiResponse<DeviceRecord>> {
  const state = withoutErrorToasts(() => request<DeviceRecord['state']>({ url: fillPath(DEVICE.STATE, { id }) }))
    .then((reply) => getDeviceState({ state: reply.data! }))
    .catch(() => null)
  const reply = await getDevice(id)
  const latestState = await state
  if (reply.data && typeof latestState === 'string' && latestState) reply.data.state = latestState
  return reply
}

/**
 * Loads the name and the photo of a device's product. Has a short timeout and shows no error toasts, because pages can
 * do without this data.
 */
export const getDeviceProduct = (productId: string) =>
  withoutErrorToasts(() =>
    request<{ name?: string; photoUrl?: string }>({
      url: fillPath(DEVICE.GET_PRODUCT, { id: productId }),
      timeout: 5000,
    }),
  )
