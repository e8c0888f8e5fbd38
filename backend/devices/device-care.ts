import { BINDING } from '../../app/data/general/codes'
import { DEVICE } from '../../app/services/endpoints/devices'
import { type Area, NOT_POSSIBLE, ok, refuse, route } from '../core/area'
import { USES } from './consumables'
import { DEVICE_LOGS } from './device-logs'
import { STRETCHES } from './device-readings'
import { type Device, DEVICES, createSpaceAccess } from '../spaces/space-access'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, SMART_FEEDER } from './products'
import { SCENE_ACTIONS, SCENES } from './scene-records'
import { deviceIdOf, ordersOf } from './scene-rules'
import { defineTable } from '../core/store'

const LONGEST_NAME = 20

type Release = [version: string, task: string]
/** Firmware by product, newest last. Whatever is not listed has had one release. */
const RELEASES: Record<string, Release[]> = {
  [AQUARIUM_KEEPER]: [
    ['2.3.8', '5120'],
    ['2.4.1', '5184'],
  ],
  [HABITAT_LIGHT]: [
    ['1.0.6', '4077'],
    ['1.1.0', '5102'],
  ],
  [SMART_FEEDER]: [['3.0.2', '4960']],
}
const releasesOf = (productId: string): Release[] => RELEASES[productId] ?? [['1.0.0', '4000']]
const newest = (productId: string) => releasesOf(productId).at(-1)!

/** Devices that have had an update. All others run what they were delivered with. */
const FIRMWARE = defineTable<{ id: string; version: string }>('firmware')

/** What owners do with a device as a thing: name it, bring its firmware up to date, give it away. */
export const deviceCare: Area = ({ api, store, bus }) => {
  const devices = store.open(DEVICES)
  const firmware = store.open(FIRMWARE)
  const logs = store.open(DEVICE_LOGS)
  const readings = store.open(STRETCHES)
  const uses = store.open(USES)
  const scenes = store.open(SCENES)
  const tasks = store.open(SCENE_ACTIONS)
  const access = createSpaceAccess(store)

  const versionOf = ({ id, productId }: { id: string; productId: string }) =>
    firmware.get(id)?.version ?? releasesOf(productId)[0]![0]

  api.post(DEVICE.PROPERTY_BATCH_QUERY, ({ user, body }) =>
    ok(
      ([body].flat() as ({ deviceId: string } | null)[]).flatMap((asked) => {
        const device = access.findDevice(user.id, String(asked?.deviceId))
        return device ? { deviceId: device.id, prop: { deviceId: device.id, value: versionOf(device) } } : []
      }),
    ),
  )

  api.post(route(DEVICE.RENAME), ({ user, input }) => {
    const { id } = access.requireOwnDevice(user.id, input.text('deviceId'))
    const name = input.text('deviceName') || refuse(NOT_POSSIBLE, '设备名称不能为空')
    if (name.length > LONGEST_NAME) refuse(NOT_POSSIBLE, `设备名称不能超过${LONGEST_NAME}个字`)
    devices.update(id, { name })
    return ok(true)
  })

  function remove({ id, owner }: Device) {
    const orphans = tasks
      .where('owner', owner)
      .filter(({ sceneRule }) =>
        [sceneRule.trigger?.device, ...ordersOf(sceneRule)].some((one) => deviceIdOf(one) === id),
      )
      .map((task) => task.id)
    for (const scene of scenes.where('owner', owner)) {
      scenes.update(scene.id, { actionIds: scene.actionIds.filter((one) => !orphans.includes(one)) })
    }
    for (const task of orphans) tasks.remove(task)
    // Whoever binds the device next learns nothing of the time before.
    for (const table of [logs, readings, uses]) for (const one of table.where('deviceId', id)) table.remove(one.id)
    access.unbind(BINDING.DEVICE, id)
    firmware.remove(id)
    return devices.remove(id)
  }

  api.post(route(DEVICE.DELETE), ({ user, input }) =>
    ok(remove(access.requireOwnDevice(user.id, input.text('deviceId')))),
  )
  bus.on('account-deleted', (userId) => devices.where('owner', userId).forEach(remove))

  api.post(DEVICE.CHECK_UPDATE, ({ user, input }) => {
    const device = access.requireOwnDevice(user.id, input.text('deviceId'))
    const [versionCode, taskId] = newest(device.productId)
    return ok(versionOf(device) === versionCode ? {} : { taskId, versionCode })
  })

  api.post(DEVICE.CONFIRM_UPGRADE, ({ user, input }) => {
    const { id, productId, state } = access.requireOwnDevice(user.id, input.text('deviceId'))
    const [version, task] = newest(productId)
    if (task !== input.text('taskId')) refuse(NOT_POSSIBLE, '升级任务已失效，请重新检查更新')
    if (state !== 'online') refuse(NOT_POSSIBLE, '设备离线，请在设备上线后升级')
    firmware.add({ id, version })
    return ok(true)
  })
}
