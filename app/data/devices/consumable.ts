import { CONSUMABLE, CONSUMABLE_RECORD } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { request } from '../../services/request'
import { MAINTENANCE } from '../general/codes'
import { toBackendTime, rememberTimeZone, type WithTimeZone } from '../general/backend-time-zone'
import { formatTime, parseTime, type Time } from '../general/time-labels'

/** A part of a device that must be replaced or cleaned regularly, such as a filter. */
export interface ConsumableRecord {
  id: number | string
  consumableId: number | string
  name: string
  /** 0 if the part isn't in use. Such parts aren't listed. */
  status: number
  useType: number
  replaceDays: number
  remainDays?: number | null
  expired: boolean
  lastTime?: Time
  nextTime?: Time
}

/** Description of a consumable part. It is the same for all devices. */
export interface ConsumableItem {
  name: string
  /** Type of module, a key of `consumableTypeNames`. */
  types: number
  useType: number
  replaceDays: number
  /** Picture that shows how to replace or clean the part. */
  teachingImg?: string
  /** Text that explains how to replace or clean the part. */
  remark?: string
}

export const consumableTypeNames: Record<number, string> = {
  1: '过滤模块',
  2: '培菌模块',
  3: '益菌模块',
  4: '出水模块',
}

/** Returns what the user has to do with a part: "更换" (replace) or "清洗" (clean). */
export const getMaintenanceLabel = (maintenanceType: number | undefined) =>
  Number(maintenanceType) === MAINTENANCE.REPLACE ? '更换' : '清洗'

/** The user gets a warning when this number of days or fewer remain. */
const WARNING_DAYS = 7
export const isMaintenanceDueSoon = (remainingDays: number | null | undefined) =>
  typeof remainingDays === 'number' && remainingDays <= WARNING_DAYS

/** Formats a date as YYYY-MM-DD. If the text isn't a valid date, returns its first 10 characters. */
export const formatMaintenanceDate = (time: Time) =>
  parseTime(time) ? formatTime(time, 'YYYY-MM-DD') : String(time ?? '').slice(0, 10)

export const listConsumables = (deviceId: string) =>
  request<ConsumableRecord[]>({ url: CONSUMABLE_RECORD.DEVICE_LIST, data: { deviceId } })

/** Loads the record of one consumable part of a device. */
export async function getDeviceConsumable(recordId: string) {
  const reply = await request<ConsumableRecord & WithTimeZone>({
    url: CONSUMABLE_RECORD.DETAIL,
    data: { id: recordId },
  })
  rememberTimeZone(reply.data)
  return reply
}

/** Loads the description of a consumable part, which is the same for all devices. */
export const getConsumableDescription = (consumableId: string) =>
  request<ConsumableItem>({ url: CONSUMABLE.DETAIL, data: { id: consumableId } })

/**
 * Records that a part has just been replaced or cleaned. The backend reads a time without a time zone in its own time
 * zone.
 */
export const recordConsumableMaintenance = (recordId: string) =>
  request({
    url: fillPath(CONSUMABLE_RECORD.COMPLETE, {
      id: recordId,
      lastTime: formatTime(toBackendTime(), 'YYYY-MM-DDTHH:mm:ss'),
    }),
    method: 'PUT',
  })
