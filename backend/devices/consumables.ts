import type { ConsumableItem, ConsumableRecord } from '../../app/data/devices/consumable'
import { MAINTENANCE } from '../../app/data/general/codes'
import { CONSUMABLE, CONSUMABLE_RECORD } from '../../app/services/endpoints/devices'
import { type RouteModule, ok, refuse, GONE } from '../core/routes'
import { getTimeZone } from '../core/periods'
import { type Device, DEVICES, createSpaceAccess } from '../spaces/space-access'
import { AQUARIUM_KEEPER, SMART_FEEDER } from './products'
import { createSampleDevices } from '../spaces/sample-spaces'
import { defineTable } from '../core/store'

const DAY = 24 * 3_600_000

const { REPLACE, CLEAN } = MAINTENANCE

type Consumable = ConsumableItem & { id: number; productId: string }

function createConsumable(
  id: number,
  productId: string,
  name: string,
  types: number,
  useType: number,
  replaceDays: number,
  remark: string,
  teachingImg?: string,
): Consumable {
  return { id, productId, name, types, useType, replaceDays, remark, teachingImg }
}

const CONSUMABLES = [
  createConsumable(
    1,
    AQUARIUM_KEEPER,
    '过滤棉',
    1,
    REPLACE,
    30,
    '先关闭过滤，再取出上层滤盒。旧棉不要一次全部丢掉：留下三分之一放回底层，有益菌会很快长满新棉。装好后打开过滤，水流恢复均匀即可。',
    '/static/sample/care/filter.png',
  ),
  createConsumable(
    2,
    AQUARIUM_KEEPER,
    '培菌球',
    2,
    CLEAN,
    90,
    '用换出来的旧缸水轻轻晃洗，不要用自来水冲，氯会杀死有益菌。',
  ),
  createConsumable(
    3,
    AQUARIUM_KEEPER,
    '益生菌胶囊',
    3,
    REPLACE,
    14,
    '打开益菌仓，取出空胶囊，放入一粒新的，扣紧盖子。',
  ),
  createConsumable(4, AQUARIUM_KEEPER, '出水口滤网', 4, CLEAN, 21, '', '/static/sample/care/filter.png'),
  createConsumable(
    5,
    SMART_FEEDER,
    '干燥剂',
    5,
    REPLACE,
    30,
    '拧开桶盖内侧的小盒，换上一包新的干燥剂。受潮的粮会结块，也会卡住出粮口。',
  ),
  createConsumable(6, SMART_FEEDER, '储粮桶', 5, CLEAN, 45, '倒空后用温水擦洗，完全晾干再装粮。'),
]

interface DeviceConsumable {
  id: number
  deviceId: string
  owner: number
  consumableId: number
  /** When the part was last replaced or cleaned. */
  lastTime: number
}

const createDeviceConsumables = ({ id, owner, productId }: Pick<Device, 'id' | 'owner' | 'productId'>) =>
  CONSUMABLES.filter((consumable) => consumable.productId === productId).map((consumable) => ({
    deviceId: id,
    owner,
    consumableId: consumable.id,
  }))

/** How much of their cycle the parts of the sample devices have used up. One part is overdue, one will be due soon. */
const SAMPLE_CYCLE_SHARES = [0.85, 0.3, 1.2, 0.5]

const createSampleConsumables = (): DeviceConsumable[] =>
  createSampleDevices()
    .flatMap(createDeviceConsumables)
    .map((entry, index) => {
      const { replaceDays } = CONSUMABLES.find(({ id: consumableId }) => consumableId === entry.consumableId)!
      const daysAgo = Math.floor(replaceDays * SAMPLE_CYCLE_SHARES[index % SAMPLE_CYCLE_SHARES.length]!)
      return { ...entry, id: index + 1, lastTime: Date.now() - daysAgo * DAY }
    })

export const DEVICE_CONSUMABLES = defineTable<DeviceConsumable>('consumables', createSampleConsumables)

/** Routes for the parts of devices that must be replaced or cleaned regularly. */
export const consumables: RouteModule = ({ api, store }) => {
  const deviceConsumables = store.open(DEVICE_CONSUMABLES)
  const access = createSpaceAccess(store)

  /** Adds the parts of a new device. Their cycle begins on the day when the device was added. */
  function addConsumablesForDevice(device: Device) {
    if (deviceConsumables.where('deviceId', device.id).length) return
    for (const consumable of createDeviceConsumables(device))
      deviceConsumables.add({ ...consumable, lastTime: device.createTime })
  }
  // Earlier versions of the app added devices without requesting their parts, so the missing ones are added here.
  store.open(DEVICES).getAllRecords().forEach(addConsumablesForDevice)

  function toConsumableRecord({ id, consumableId, lastTime }: DeviceConsumable): ConsumableRecord {
    const { name, useType, replaceDays } = CONSUMABLES.find((consumable) => consumable.id === consumableId)!
    const nextTime = lastTime + replaceDays * DAY
    const remainDays = Math.max(0, Math.ceil((nextTime - Date.now()) / DAY))
    const expired = nextTime <= Date.now()
    return { id, consumableId, name, status: 1, useType, replaceDays, remainDays, expired, lastTime, nextTime }
  }

  function requireDeviceConsumable(userId: number, id: string) {
    const deviceConsumable = deviceConsumables.get(id) ?? refuse(GONE, '耗材数据不存在')
    access.requireDevice(userId, deviceConsumable.deviceId)
    return deviceConsumable
  }

  api.get(CONSUMABLE_RECORD.DEVICE_LIST, ({ user, input }) =>
    ok(
      deviceConsumables
        .where('deviceId', access.requireDevice(user.id, input.text('deviceId')).id)
        .map(toConsumableRecord),
    ),
  )

  api.get(CONSUMABLE_RECORD.DETAIL, ({ user, input }) =>
    ok({ ...toConsumableRecord(requireDeviceConsumable(user.id, input.text('id'))), ...getTimeZone() }),
  )

  api.put(CONSUMABLE_RECORD.COMPLETE, ({ user, input }) => {
    const lastTime = new Date(input.text('lastTime')).getTime()
    if (Number.isNaN(lastTime)) refuse(400, '时间不正确')
    deviceConsumables.update(requireDeviceConsumable(user.id, input.text('id')).id, { lastTime })
    return ok(true)
  })

  api.post(CONSUMABLE_RECORD.INIT_DEVICE_RECORDS, ({ user, input }) => {
    addConsumablesForDevice(access.requireOwnDevice(user.id, input.text('deviceId')))
    return ok(true)
  })

  // Not checked with `requireOwnDevice`, because the device may have been removed already.
  api.delete(CONSUMABLE_RECORD.DELETE_DEVICE_RECORDS, ({ user, input }) => {
    for (const deviceConsumable of deviceConsumables.where('deviceId', input.text('deviceId')))
      if (deviceConsumable.owner === user.id) deviceConsumables.remove(deviceConsumable.id)
    return ok(true)
  })

  api.get(CONSUMABLE.DETAIL, ({ input }) => {
    const { name, types, useType, replaceDays, remark, teachingImg } =
      CONSUMABLES.find((consumable) => String(consumable.id) === input.text('id')) ?? refuse(GONE, '耗材不存在')
    return ok<ConsumableItem>({ name, types, useType, replaceDays, remark, teachingImg })
  })
}
