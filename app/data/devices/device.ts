import { DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { addDays, formatDate, type Time } from '../general/time-labels'
import { hearZone, type TellsZone } from '../general/home-clock'

export type DeviceState = 'online' | 'offline' | 'notActive'

/** A bound device. Its ids are longer than a number can hold, so they are text everywhere. */
export interface DeviceRecord {
  id: string
  name: string
  productId: string
  productName: string
  photoUrl?: string
  state: DeviceState | { value: DeviceState }
  /** The space that it is bound to. */
  spaceId?: number | null
  /** Times are milliseconds since the epoch. */
  createTime?: number
  /** When it was first used. */
  registerTime?: number
  onlineTime?: number
  offlineTime?: number
  userName?: string
  /** Where it stands, in words. */
  location?: string
}

/** A device that can still be bound to a space. */
export interface BindableDevice {
  deviceId?: string
  /** Some records name the device so. */
  id?: string
  deviceNo?: string
  deviceName: string
  productName: string
  state: DeviceState | { value: DeviceState }
}

/** One thing that was done with a device. */
export interface DeviceLogRecord {
  /** Not every backend numbers its logs. */
  id?: number
  type: 'WRITE_PROPERTY' | 'INVOKE_FUNCTION' | (string & {})
  content: string
  createTime: Time
}

export interface ThingProperty {
  id: string
  name: string
  description?: string
  defaultValue?: unknown
  valueType: ThingValueType
  expands?: {
    type?: string[]
    groupId?: string
    groupName?: string
    /** Some makers describe a property here. */
    description?: string
    unit?: string
    metrics?: { id: string; name?: string; range?: boolean; value?: unknown; step?: number }[]
  }
}

export interface ThingValueType {
  type: string
  elements?: { value: string | number; text: string }[]
  min?: number
  max?: number
  step?: number
  /** The range of a setting that is picked from a list. */
  spec?: { min: number; max: number; step?: number; scale?: number }
  unit?: string
  /** Decimals. */
  scale?: number
}

export interface ThingInput {
  id: string
  name: string
  valueType: ThingValueType
}

export interface FunctionInput extends ThingInput {
  /** It may be left out only when it says so. */
  expands?: { required?: boolean }
}

export interface ThingFunction {
  id: string
  name: string
  description?: string
  inputs?: FunctionInput[]
  expands?: { groupId?: string }
}

export interface ThingEvent {
  id: string
  name: string
  description?: string
  level?: string
}

/** One current value, as the backend lists them. */
export interface DeviceProperty {
  property: string
  value: unknown
}

export const stateOf = ({ state }: Pick<DeviceRecord, 'state'>): DeviceState =>
  typeof state === 'object' ? state?.value : state

export const isOnline = (device: Pick<DeviceRecord, 'state'> | undefined): boolean =>
  !!device && stateOf(device) === 'online'

export const getDevice = (id: string) => request<DeviceRecord>({ url: fillPath(DEVICE.DETAIL, { id }) })

/** Whether devices can be reached, all of them in one call. */
export const listDeviceStates = (ids: readonly string[]) =>
  request<{ id: string | number; state?: DeviceState }[]>({ url: DEVICE.STATE_DETAIL, method: 'POST', data: ids })

/** How many devices the user has: the reply's `total`. */
export const countDevices = () =>
  request<{ total?: number }>({ url: DEVICE.QUERY, method: 'POST', data: { pageIndex: 0, pageSize: 1 } })

/** All devices of these products that the user can see. */
export const listDevicesOfProducts = (productIds: readonly string[]) =>
  request<{ data: DeviceRecord[] }>({
    url: DEVICE.QUERY,
    method: 'POST',
    data: {
      pageIndex: 0,
      pageSize: 100,
      terms: [
        productIds.length === 1
          ? { column: 'productId', value: productIds[0], termType: 'eq' }
          : { column: 'productId', value: productIds, termType: 'in' },
      ],
    },
  })

export const getLatestProperties = (deviceId: string) =>
  request<DeviceProperty[]>({ url: fillPath(DEVICE.PROPERTIES, { deviceId }) })

/** The reply's first record is the device after the change. */
export const setDeviceProperty = (deviceId: string, propertyId: string, value: unknown) =>
  request<Record<string, unknown>[]>({
    url: fillPath(DEVICE.PROPERTY_SET, { deviceId }),
    method: 'POST',
    data: { propertyId, value },
  })

/** What was done with a device on one day, newest first. */
export async function listDeviceLogs(deviceId: string, day: Date, page: PageQuery) {
  const reply = await request<PageResult<DeviceLogRecord> & TellsZone>({
    url: DEVICE.LOGS_QUERY,
    method: 'POST',
    data: { ...page, deviceId, startTime: formatDate(day), endTime: formatDate(addDays(day, 1)) },
  })
  hearZone(reply.data)
  return reply
}

/** `params` is input id → value. */
export const callDeviceFunction = (deviceId: string, functionId: string, params: Record<string, unknown> = {}) =>
  request<{ errMsg?: string }[]>({
    url: fillPath(DEVICE.FUNCTION, { deviceId, functionId }),
    method: 'POST',
    data: { ...params },
  })
