import { DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { addDays, formatDate, type Time } from '../general/time-labels'
import { rememberTimeZone, type WithTimeZone } from '../general/backend-time-zone'

export type DeviceState = 'online' | 'offline' | 'notActive'

/** A device as the backend returns it. Its ids are strings, because they are too long for a JavaScript number. */
export interface DeviceRecord {
  id: string
  name: string
  productId: string
  productName: string
  photoUrl?: string
  state: DeviceState | { value: DeviceState }
  /** Id of the space that the device belongs to. */
  spaceId?: number | null
  /** All times of a device are in milliseconds since the epoch. */
  createTime?: number
  /** When the device was first used. */
  registerTime?: number
  onlineTime?: number
  offlineTime?: number
  userName?: string
  /** Text that says where the device is. */
  location?: string
}

/** A device that can be added to a space, because it isn't in one yet. */
export interface BindableDevice {
  deviceId?: string
  /** Set instead of `deviceId` in some records. */
  id?: string
  deviceNo?: string
  deviceName: string
  productName: string
  state: DeviceState | { value: DeviceState }
}

/** An entry in the log of a device, such as a changed property or a called function. */
export interface DeviceLogRecord {
  /** Missing in the replies of some backends. */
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
    /** Some products have the description of the property here. */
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
  /**
   * The allowed numbers: from `min` to `max`, in steps of `step`. `scale` is the number of decimals. Some thing models
   * use this object instead of the other fields.
   */
  spec?: { min: number; max: number; step?: number; scale?: number }
  unit?: string
  /** Number of decimals. */
  scale?: number
}

export interface ThingInput {
  id: string
  name: string
  valueType: ThingValueType
}

export interface FunctionInput extends ThingInput {
  /** An input is required unless `required` is false. */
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

/** Current value of one property of a device. */
export interface DeviceProperty {
  property: string
  value: unknown
}

export const getDeviceState = ({ state }: Pick<DeviceRecord, 'state'>): DeviceState =>
  typeof state === 'object' ? state?.value : state

export const isOnline = (device: Pick<DeviceRecord, 'state'> | undefined): boolean =>
  !!device && getDeviceState(device) === 'online'

export const getDevice = (id: string) => request<DeviceRecord>({ url: fillPath(DEVICE.DETAIL, { id }) })

/** Loads the online states of several devices with one request. */
export const listDeviceStates = (deviceIds: readonly string[]) =>
  request<{ id: string | number; state?: DeviceState }[]>({ url: DEVICE.STATE_DETAIL, method: 'POST', data: deviceIds })

/** Counts the user's devices. The number is in `total` of the reply. */
export const countDevices = () =>
  request<{ total?: number }>({ url: DEVICE.QUERY, method: 'POST', data: { pageIndex: 0, pageSize: 1 } })

/** Lists the devices of the given products that the user has access to. */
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

/** Sets a property of a device. The first record in the reply contains all its current values by property id. */
export const setDeviceProperty = (deviceId: string, propertyId: string, value: unknown) =>
  request<Record<string, unknown>[]>({
    url: fillPath(DEVICE.PROPERTY_SET, { deviceId }),
    method: 'POST',
    data: { propertyId, value },
  })

/** Lists the log entries of a device for one day, newest first. */
export async function listDeviceLogs(deviceId: string, day: Date, pageQuery: PageQuery) {
  const reply = await request<PageResult<DeviceLogRecord> & WithTimeZone>({
    url: DEVICE.LOGS_QUERY,
    method: 'POST',
    data: { ...pageQuery, deviceId, startTime: formatDate(day), endTime: formatDate(addDays(day, 1)) },
  })
  rememberTimeZone(reply.data)
  return reply
}

/** Calls a function of a device. `inputValues` contains the values of its inputs by input id. */
export const callDeviceFunction = (deviceId: string, functionId: string, inputValues: Record<string, unknown> = {}) =>
  request<{ errMsg?: string }[]>({
    url: fillPath(DEVICE.FUNCTION, { deviceId, functionId }),
    method: 'POST',
    data: { ...inputValues },
  })
