import type { DeviceLogRecord, ThingInput } from '../../app/data/devices/device'
import type { FunctionCount } from '../../app/data/devices/device-history'
import { DEVICE } from '../../app/services/endpoints/devices'
import { ACCOUNTS } from '../users/accounts'
import { type RouteModule, ok, paginate, toRoutePath } from '../core/routes'
import { createSpaceAccess } from '../spaces/space-access'
import { getNextDay, getDaysOfPeriod, getTimeZone } from '../core/periods'
import { findProduct } from './products'
import { createSampleLogs } from '../spaces/sample-spaces'
import { defineTable } from '../core/store'

export interface DeviceLog extends DeviceLogRecord {
  id: number
  createTime: number
  deviceId: string
  /** Id of the property or function. */
  item: string
  /** Id of the user who did it, if it was not the owner. */
  guest?: number
}

export const DEVICE_LOGS = defineTable<DeviceLog>('device-logs', createSampleLogs, {
  maxRecords: 10_000,
  limitPer: 'deviceId',
})

const UNIT_SYMBOLS: Record<string, string> = {
  percent: '%',
  celsiusDegrees: '℃',
  ppm: 'ppm',
  minutes: '分钟',
  seconds: '秒',
  档: '档',
}

/** Formats the name and value of a property or function input, such as "亮度：80%". */
export function formatNameAndValue(
  { id, name, valueType: { type, elements, unit = '', max } }: ThingInput,
  value: unknown,
) {
  if (type === 'array') return name
  // Favourite colours are stored with an index from 0, but the app numbers them from 1.
  if (id === 'favorite_color_index') return `${name}：${Number(value) + 1}`
  if (type === 'boolean') return `${name}：${value ? '开启' : '关闭'}`
  if (max === 0xffffff) return `${name}：#${Number(value).toString(16).padStart(6, '0').toUpperCase()}`
  return `${name}：${elements?.find((element) => element.value === value)?.text ?? `${value}${UNIT_SYMBOLS[unit] ?? ''}`}`
}

/** Routes for what users and scenes have done with a device. */
export const deviceLogs: RouteModule = ({ api, store }) => {
  const logs = store.open(DEVICE_LOGS)
  const accounts = store.open(ACCOUNTS)
  const access = createSpaceAccess(store)

  api.post(DEVICE.LOGS_QUERY, ({ user, input }) => {
    const device = access.requireDevice(user.id, input.text('deviceId'))
    const parseMidnight = (day: string, defaultTime: number) => (day ? new Date(`${day}T00:00`).getTime() : defaultTime)
    const from = parseMidnight(input.text('startTime'), 0)
    const to = parseMidnight(input.text('endTime'), Infinity)
    const found = logs.where('deviceId', device.id).filter((log) => log.createTime >= from && log.createTime < to)
    const newestFirst = found.sort((a, b) => b.createTime - a.createTime || b.id - a.id)
    const { list, total } = paginate(newestFirst, input)
    // Only the owner sees which other user did it.
    const visibleLogs = list.map(({ guest, ...log }) => {
      const name = guest && device.owner === user.id && (accounts.get(guest)?.nickname ?? '已注销的用户')
      return name ? { ...log, content: `${name}：${log.content}` } : log
    })
    return ok({ ...getTimeZone(), list: visibleLogs, total })
  })

  /** Counts how often each function was called in a week or month. The most frequent one comes first. */
  api.post(toRoutePath(DEVICE.LOGS_AGG_QUERY), ({ user, input }) => {
    const device = access.requireDevice(user.id, input.text('deviceId'))
    const days = getDaysOfPeriod(input.text('reqType'), input.text('reqDate'))
    const [from, to] = [days[0]!.getTime(), getNextDay(days.at(-1)!).getTime()]
    const calls = logs
      .where('deviceId', device.id)
      .filter(({ type, createTime }) => type === 'INVOKE_FUNCTION' && createTime >= from && createTime < to)
    const counts = new Map<string, number>()
    for (const { item } of calls) counts.set(item, (counts.get(item) ?? 0) + 1)
    const { functions } = findProduct(device.productId)!
    const getFunctionName = (functionId: string) => functions.find(({ id }) => id === functionId)?.name ?? functionId
    return ok(
      [...counts]
        .sort(([, countA], [, countB]) => countB - countA)
        .map(([item, count]): FunctionCount => ({ item, name: getFunctionName(item), count, type: 'function' })),
    )
  })
}
