import type { DeviceLogRecord, ThingInput } from '../../app/data/devices/device'
import type { FunctionCount } from '../../app/data/devices/device-history'
import { DEVICE } from '../../app/services/endpoints/devices'
import { ACCOUNTS } from '../users/accounts'
import { type Area, ok, pageOf, route } from '../core/area'
import { createSpaceAccess } from '../spaces/space-access'
import { dayAfter, daysOf, zoneOfDays } from '../core/periods'
import { productOf } from './products'
import { sampleLogs } from '../spaces/sample-homes'
import { defineTable } from '../core/store'

export interface DeviceLog extends DeviceLogRecord {
  id: number
  createTime: number
  deviceId: string
  /** The property or function. */
  item: string
  /** Who did it, if not the owner. */
  guest?: number
}

export const DEVICE_LOGS = defineTable<DeviceLog>('device-logs', sampleLogs, { keep: 10_000, keepBy: 'deviceId' })

const UNITS: Record<string, string> = {
  percent: '%',
  celsiusDegrees: '℃',
  ppm: 'ppm',
  minutes: '分钟',
  seconds: '秒',
  档: '档',
}

/** What was set, in words. */
export function describe({ id, name, valueType: { type, elements, unit = '', max } }: ThingInput, value: unknown) {
  if (type === 'array') return name
  // The app counts favourites from 1.
  if (id === 'favorite_color_index') return `${name}：${Number(value) + 1}`
  if (type === 'boolean') return `${name}：${value ? '开启' : '关闭'}`
  if (max === 0xffffff) return `${name}：#${Number(value).toString(16).padStart(6, '0').toUpperCase()}`
  return `${name}：${elements?.find((one) => one.value === value)?.text ?? `${value}${UNITS[unit] ?? ''}`}`
}

/** What was done with a device, newest first. */
export const deviceLogs: Area = ({ api, store }) => {
  const logs = store.open(DEVICE_LOGS)
  const accounts = store.open(ACCOUNTS)
  const access = createSpaceAccess(store)

  api.post(DEVICE.LOGS_QUERY, ({ user, input }) => {
    const device = access.requireDevice(user.id, input.text('deviceId'))
    const midnight = (day: string, otherwise: number) => (day ? new Date(`${day}T00:00`).getTime() : otherwise)
    const from = midnight(input.text('startTime'), 0)
    const to = midnight(input.text('endTime'), Infinity)
    const found = logs.where('deviceId', device.id).filter((log) => log.createTime >= from && log.createTime < to)
    const newestFirst = found.sort((a, b) => b.createTime - a.createTime || b.id - a.id)
    const { list, total } = pageOf(newestFirst, input)
    // Only the owner learns which guest it was.
    const told = list.map(({ guest, ...log }) => {
      const name = guest && device.owner === user.id && (accounts.get(guest)?.nickname ?? '已注销的用户')
      return name ? { ...log, content: `${name}：${log.content}` } : log
    })
    return ok({ ...zoneOfDays(), list: told, total })
  })

  /** How often each function was called in a week or month, the most frequent first. */
  api.post(route(DEVICE.LOGS_AGG_QUERY), ({ user, input }) => {
    const device = access.requireDevice(user.id, input.text('deviceId'))
    const days = daysOf(input.text('reqType'), input.text('reqDate'))
    const [from, to] = [days[0]!.getTime(), dayAfter(days.at(-1)!).getTime()]
    const calls = logs
      .where('deviceId', device.id)
      .filter(({ type, createTime }) => type === 'INVOKE_FUNCTION' && createTime >= from && createTime < to)
    const counts = new Map<string, number>()
    for (const { item } of calls) counts.set(item, (counts.get(item) ?? 0) + 1)
    const { functions } = productOf(device.productId)!
    const nameOf = (item: string) => functions.find(({ id }) => id === item)?.name ?? item
    return ok(
      [...counts]
        .sort(([, one], [, other]) => other - one)
        .map(([item, count]): FunctionCount => ({ item, name: nameOf(item), count, type: 'function' })),
    )
  })
}
