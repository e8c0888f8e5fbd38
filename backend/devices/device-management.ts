import { BINDING } from '../../app/data/general/codes'
import { DEVICE } from '../../app/services/endpoints/devices'
import { type RouteModule, NOT_POSSIBLE, ok, refuse, toRoutePath } from '../core/routes'
import { DEVICE_CONSUMABLES } from './consumables'
import { DEVICE_LOGS } from './device-logs'
import { AVERAGE_READINGS } from './device-readings'
import { type Device, DEVICES, createSpaceAccess } from '../spaces/space-access'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, SMART_FEEDER } from './products'
import { SCENE_ACTIONS, SCENES } from './scene-records'
import { getSelectedDeviceId, getCommands } from './scene-rules'
import { defineTable } from '../core/store'

const MAX_DEVICE_NAME_LENGTH = 20

type FirmwareRelease = [version: string, task: string]
/**
 * Firmware releases of each product, newest last. Products that are not listed have only version 1.0.0.
 */
const FIRMWARE_RELEASES: Record<string, FirmwareRelease[]> = {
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
const getFirmwareReleases = (productId: string): FirmwareRelease[] =>
  FIRMWARE_RELEASES[productId] ?? [['1.0.0', '4000']]
const getLatestFirmware = (productId: string) => getFirmwareReleases(productId).at(-1)!

/** Firmware versions of updated devices. All others run the first release of their product. */
const INSTALLED_FIRMWARE = defineTable<{ id: string; version: string }>('firmware')

/** Routes for the owner of a device, to rename it, update its firmware or remove it. */
export const deviceCare: RouteModule = ({ api, store, bus }) => {
  const devices = store.open(DEVICES)
  const firmware = store.open(INSTALLED_FIRMWARE)
  const logs = store.open(DEVICE_LOGS)
  const readings = store.open(AVERAGE_READINGS)
  const deviceConsumables = store.open(DEVICE_CONSUMABLES)
  const scenes = store.open(SCENES)
  const tasks = store.open(SCENE_ACTIONS)
  const access = createSpaceAccess(store)

  const getFirmwareVersion = ({ id, productId }: { id: string; productId: string }) =>
    firmware.get(id)?.version ?? getFirmwareReleases(productId)[0]![0]

  api.post(DEVICE.PROPERTY_BATCH_QUERY, ({ user, body }) =>
    ok(
      ([body].flat() as ({ deviceId: string } | null)[]).flatMap((query) => {
        const device = access.findDevice(user.id, String(query?.deviceId))
        return device ? { deviceId: device.id, prop: { deviceId: device.id, value: getFirmwareVersion(device) } } : []
      }),
    ),
  )

  api.post(toRoutePath(DEVICE.RENAME), ({ user, input }) => {
    const { id } = access.requireOwnDevice(user.id, input.text('deviceId'))
    const name = input.text('deviceName') || refuse(NOT_POSSIBLE, '设备名称不能为空')
    if (name.length > MAX_DEVICE_NAME_LENGTH) refuse(NOT_POSSIBLE, `设备名称不能超过${MAX_DEVICE_NAME_LENGTH}个字`)
    devices.update(id, { name })
    return ok(true)
  })

  function removeDevice({ id, owner }: Device) {
    const taskIds = tasks
      .where('owner', owner)
      .filter(({ sceneRule }) =>
        [sceneRule.trigger?.device, ...getCommands(sceneRule)].some((target) => getSelectedDeviceId(target) === id),
      )
      .map((task) => task.id)
    for (const scene of scenes.where('owner', owner)) {
      scenes.update(scene.id, { actionIds: scene.actionIds.filter((taskId) => !taskIds.includes(taskId)) })
    }
    for (const taskId of taskIds) tasks.remove(taskId)
    // The next owner of the device must not see these records.
    for (const table of [logs, readings, deviceConsumables])
      for (const record of table.where('deviceId', id)) table.remove(record.id)
    access.removeFromSpace(BINDING.DEVICE, id)
    firmware.remove(id)
    return devices.remove(id)
  }

  api.post(toRoutePath(DEVICE.DELETE), ({ user, input }) =>
    ok(removeDevice(access.requireOwnDevice(user.id, input.text('deviceId')))),
  )
  bus.on('account-deleted', (userId) => devices.where('owner', userId).forEach(removeDevice))

  api.post(DEVICE.CHECK_UPDATE, ({ user, input }) => {
    const device = access.requireOwnDevice(user.id, input.text('deviceId'))
    const [versionCode, taskId] = getLatestFirmware(device.productId)
    return ok(getFirmwareVersion(device) === versionCode ? {} : { taskId, versionCode })
  })

  api.post(DEVICE.CONFIRM_UPGRADE, ({ user, input }) => {
    const { id, productId, state } = access.requireOwnDevice(user.id, input.text('deviceId'))
    const [version, task] = getLatestFirmware(productId)
    if (task !== input.text('taskId')) refuse(NOT_POSSIBLE, '升级任务已失效，请重新检查更新')
    if (state !== 'online') refuse(NOT_POSSIBLE, '设备离线，请在设备上线后升级')
    firmware.add({ id, version })
    return ok(true)
  })
}
