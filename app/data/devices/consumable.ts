import { CONSUMABLE, CONSUMABLE_RECORD } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { request } from '../../services/request'
import { UPKEEP } from '../general/codes'
import { atHome, hearZone, type TellsZone } from '../general/home-clock'
import { formatTime, parseTime, type Time } from '../general/time-labels'

/** One part of a device that is replaced or cleaned every so many days. */
export interface ConsumableRecord {
  id: number | string
  consumableId: number | string
  name: string
  /** 0: not in use, and not listed. */
  status: number
  useType: number
  replaceDays: number
  remainDays?: number | null
  expired: boolean
  lastTime?: Time
  nextTime?: Time
}

/** What is known of every such part, whatever device it is in. */
export interface ConsumableItem {
  name: string
  /** The kind of module; see `consumableTypeNames`. */
  types: number
  useType: number
  replaceDays: number
  /** A picture of the steps. */
  teachingImg?: string
  /** The steps in words. */
  remark?: string
}

export const consumableTypeNames: Record<number, string> = {
  1: '过滤模块',
  2: '培菌模块',
  3: '益菌模块',
  4: '出水模块',
}

export const actionOf = (useType: number | undefined) => (Number(useType) === UPKEEP.REPLACE ? '更换' : '清洗')

/** From so many days on the user is warned. */
const SOON = 7
export const isDueSoon = (remainDays: number | null | undefined) => typeof remainDays === 'number' && remainDays <= SOON

/** A day, as YYYY-MM-DD; of a text that is no date its beginning. */
export const formatDay = (time: Time) =>
  parseTime(time) ? formatTime(time, 'YYYY-MM-DD') : String(time ?? '').slice(0, 10)

export const listConsumables = (deviceId: string) =>
  request<ConsumableRecord[]>({ url: CONSUMABLE_RECORD.DEVICE_LIST, data: { deviceId } })

export async function getConsumable(id: string) {
  const reply = await request<ConsumableRecord & TellsZone>({ url: CONSUMABLE_RECORD.DETAIL, data: { id } })
  hearZone(reply.data)
  return reply
}

export const getConsumableItem = (id: string) => request<ConsumableItem>({ url: CONSUMABLE.DETAIL, data: { id } })

/** The part was replaced or cleaned just now. The service takes a time without a zone for one by its own clock. */
export const restartCycle = (id: string) =>
  request({
    url: fillPath(CONSUMABLE_RECORD.COMPLETE, { id, lastTime: formatTime(atHome(), 'YYYY-MM-DDTHH:mm:ss') }),
    method: 'PUT',
  })
