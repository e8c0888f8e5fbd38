import type { ConsumableItem, ConsumableRecord } from '../../app/data/devices/consumable'
import { UPKEEP } from '../../app/data/general/codes'
import { CONSUMABLE, CONSUMABLE_RECORD } from '../../app/services/endpoints/devices'
import { type Area, ok, refuse, GONE } from '../core/area'
import { zoneOfDays } from '../core/periods'
import { type Device, DEVICES, createSpaceAccess } from '../spaces/space-access'
import { AQUARIUM_KEEPER, SMART_FEEDER } from './products'
import { sampleDevices } from '../spaces/sample-homes'
import { defineTable } from '../core/store'

const DAY = 24 * 3_600_000

const { REPLACE, CLEAN } = UPKEEP

type CatalogueEntry = ConsumableItem & { id: number; productId: string }

function part(
  id: number,
  productId: string,
  name: string,
  types: number,
  useType: number,
  replaceDays: number,
  remark: string,
  teachingImg?: string,
): CatalogueEntry {
  return { id, productId, name, types, useType, replaceDays, remark, teachingImg }
}

const CATALOGUE = [
  part(
    1,
    AQUARIUM_KEEPER,
    '过滤棉',
    1,
    REPLACE,
    30,
    '先关闭过滤，再取出上层滤盒。旧棉不要一次全部丢掉：留下三分之一放回底层，有益菌会很快长满新棉。装好后打开过滤，水流恢复均匀即可。',
    '/static/sample/care/filter.png',
  ),
  part(2, AQUARIUM_KEEPER, '培菌球', 2, CLEAN, 90, '用换出来的旧缸水轻轻晃洗，不要用自来水冲，氯会杀死有益菌。'),
  part(3, AQUARIUM_KEEPER, '益生菌胶囊', 3, REPLACE, 14, '打开益菌仓，取出空胶囊，放入一粒新的，扣紧盖子。'),
  part(4, AQUARIUM_KEEPER, '出水口滤网', 4, CLEAN, 21, '', '/static/sample/care/filter.png'),
  part(
    5,
    SMART_FEEDER,
    '干燥剂',
    5,
    REPLACE,
    30,
    '拧开桶盖内侧的小盒，换上一包新的干燥剂。受潮的粮会结块，也会卡住出粮口。',
  ),
  part(6, SMART_FEEDER, '储粮桶', 5, CLEAN, 45, '倒空后用温水擦洗，完全晾干再装粮。'),
]

interface ConsumableUse {
  id: number
  deviceId: string
  owner: number
  consumableId: number
  /** When the part was last replaced or cleaned. */
  lastTime: number
}

const partsOf = ({ id, owner, productId }: Pick<Device, 'id' | 'owner' | 'productId'>) =>
  CATALOGUE.filter((one) => one.productId === productId).map((one) => ({
    deviceId: id,
    owner,
    consumableId: one.id,
  }))

/** How much of a cycle has passed: one part is overdue, one will be soon, the others are not. */
const PASSED = [0.85, 0.3, 1.2, 0.5]

const sampleUses = (): ConsumableUse[] =>
  sampleDevices()
    .flatMap(partsOf)
    .map((one, index) => {
      const { replaceDays } = CATALOGUE.find(({ id }) => id === one.consumableId)!
      const daysAgo = Math.floor(replaceDays * PASSED[index % PASSED.length]!)
      return { ...one, id: index + 1, lastTime: Date.now() - daysAgo * DAY }
    })

export const USES = defineTable<ConsumableUse>('consumables', sampleUses)

/** Parts of devices that wear out or get dirty, and when it is time again. */
export const consumables: Area = ({ api, store }) => {
  const uses = store.open(USES)
  const access = createSpaceAccess(store)

  /** The parts of a new device are as new as it is. */
  function beginCounting(device: Device) {
    if (uses.where('deviceId', device.id).length) return
    for (const one of partsOf(device)) uses.add({ ...one, lastTime: device.createTime })
  }
  // Older apps added devices without asking for it.
  store.open(DEVICES).all().forEach(beginCounting)

  function recordOf({ id, consumableId, lastTime }: ConsumableUse): ConsumableRecord {
    const { name, useType, replaceDays } = CATALOGUE.find((one) => one.id === consumableId)!
    const nextTime = lastTime + replaceDays * DAY
    const remainDays = Math.max(0, Math.ceil((nextTime - Date.now()) / DAY))
    const expired = nextTime <= Date.now()
    return { id, consumableId, name, status: 1, useType, replaceDays, remainDays, expired, lastTime, nextTime }
  }

  function use(userId: number, id: string) {
    const found = uses.get(id) ?? refuse(GONE, '耗材数据不存在')
    access.requireDevice(userId, found.deviceId)
    return found
  }

  api.get(CONSUMABLE_RECORD.DEVICE_LIST, ({ user, input }) =>
    ok(uses.where('deviceId', access.requireDevice(user.id, input.text('deviceId')).id).map(recordOf)),
  )

  api.get(CONSUMABLE_RECORD.DETAIL, ({ user, input }) =>
    ok({ ...recordOf(use(user.id, input.text('id'))), ...zoneOfDays() }),
  )

  api.put(CONSUMABLE_RECORD.COMPLETE, ({ user, input }) => {
    const lastTime = new Date(input.text('lastTime')).getTime()
    if (Number.isNaN(lastTime)) refuse(400, '时间不正确')
    uses.update(use(user.id, input.text('id')).id, { lastTime })
    return ok(true)
  })

  api.post(CONSUMABLE_RECORD.INIT_DEVICE_RECORDS, ({ user, input }) => {
    beginCounting(access.requireOwnDevice(user.id, input.text('deviceId')))
    return ok(true)
  })

  // The device itself may be gone by now.
  api.delete(CONSUMABLE_RECORD.DELETE_DEVICE_RECORDS, ({ user, input }) => {
    for (const one of uses.where('deviceId', input.text('deviceId'))) if (one.owner === user.id) uses.remove(one.id)
    return ok(true)
  })

  api.get(CONSUMABLE.DETAIL, ({ input }) => {
    const { name, types, useType, replaceDays, remark, teachingImg } =
      CATALOGUE.find((one) => String(one.id) === input.text('id')) ?? refuse(GONE, '耗材不存在')
    return ok<ConsumableItem>({ name, types, useType, replaceDays, remark, teachingImg })
  })
}
