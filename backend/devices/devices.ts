import type { DeviceProperty, DeviceRecord } from '../../app/data/devices/device'
import { BINDING } from '../../app/data/general/codes'
import { DEVICE } from '../../app/services/endpoints/devices'
import { ACCOUNTS } from '../users/accounts'
import { runPeriodically } from '../core/run-periodically'
import { type RouteModule, NOT_POSSIBLE, ok, refuse, toRoutePath, GONE } from '../core/routes'
import { formatNameAndValue, DEVICE_LOGS } from './device-logs'
import { createReadingHistory } from './device-readings'
import {
  getActiveAlarms,
  applyFunctionCall,
  applyPropertyChange,
  parseFunctionInputs,
  isAlarmLimit,
  shouldReportOffline,
  isLampCommand,
  applyToAllLamps,
  parsePropertyValue,
  type DeviceValues,
  getDeviceValues,
} from './device-simulation'
import { createDeviceSocket } from './device-socket'
import { type Device, DEVICES, createSpaceAccess, buildSpacePagePath, SPACES } from '../spaces/space-access'
import { addNotice } from '../users/notices'
import { type Product, findProduct } from './products'
import { getScenesTriggeredByReadings } from './scene-runner'

const MINUTE = 60_000

const serializeThingModel = ({ properties, functions, events }: Product) =>
  JSON.stringify({ properties, functions, events })

/** Routes to read devices and to control them. All devices are simulated. */
export const devices: RouteModule = (backend) => {
  const { api, store, bus } = backend
  const table = store.open(DEVICES)
  const logs = store.open(DEVICE_LOGS)
  const accounts = store.open(ACCOUNTS)
  const spaces = store.open(SPACES)
  const access = createSpaceAccess(store)
  const readingHistory = createReadingHistory(store)
  const deviceSocket = createDeviceSocket(backend)

  function toDeviceRecord({
    id,
    owner,
    name,
    productId,
    state,
    createTime,
    onlineTime,
    offlineTime,
  }: Device): DeviceRecord {
    const { name: productName, photoUrl } = findProduct(productId)!
    const spaceId = access.findSpaceId(BINDING.DEVICE, id)
    return {
      id,
      name,
      productId,
      productName,
      photoUrl,
      state,
      spaceId,
      userName: accounts.get(owner)?.nickname,
      location: spaces.get(spaceId)?.name,
      createTime,
      registerTime: createTime,
      onlineTime,
      offlineTime,
    }
  }

  /** Saves a device after a change, sends the new values to open pages, and reports alarms that they cause. */
  function saveChangedDevice(previousDevice: Device, changedDevice: Device, time: number) {
    const updated = table.update(previousDevice.id, changedDevice)
    readingHistory.saveReadingChange(previousDevice, updated, time)
    deviceSocket.sendChangedValues(updated, getDeviceValues(previousDevice, time), getDeviceValues(updated, time))
    reportNewAlarms(updated, time)
    return updated
  }

  /** Reports alarms that have begun since the last check, and devices that have been offline for a while. */
  function reportNewAlarms(device: Device, time: number) {
    if (shouldReportOffline(device, time))
      reportEvent(table.update(device.id, { missedSince: device.offlineTime }), 'device_offline')
    const { state, alarms: previousAlarms = {} } = device
    const alarms = state === 'online' ? getActiveAlarms(device, time) : previousAlarms
    if (JSON.stringify(alarms) === JSON.stringify(previousAlarms)) return
    table.update(device.id, { alarms })
    for (const id of Object.keys(alarms)) if (!(id in previousAlarms)) reportEvent(device, id)
  }
  // Readings can pass their limits at any time, without a change of the saved device.
  runPeriodically(MINUTE, backend, () => table.getAllRecords().forEach((device) => reportNewAlarms(device, Date.now())))

  /**
   * Sends an event of a device to open pages at once. A warning or an emergency also adds a notice for each user of the
   * device.
   */
  function reportEvent(device: Device, eventId: string, data?: unknown) {
    deviceSocket.sendEvent(device, eventId, data)
    const event = findProduct(device.productId)!.events.find((candidate) => candidate.id === eventId)
    if (event && event.level !== 'info') {
      const page = buildSpacePagePath(access.findSpaceId(BINDING.DEVICE, device.id))
      const title = `${device.name}：${event.name}`
      for (const userId of access.getDeviceUserIds(device)) {
        const pausedScenes = eventId === 'device_offline' ? getScenesTriggeredByReadings(store, userId, device.id) : []
        // The notice names the scenes that can't run while the device is offline, because a heater that they have
        // switched on stays on.
        const names = pausedScenes.map(({ name }) => `“${name}”`).join('')
        const advice = (names && `智能场景${names}暂停，它控制的设备保持现状。`) + (event.description ?? '')
        addNotice(store, userId, title, advice, page, { by: device.owner, deed: `${device.id} ${eventId}` })
      }
    }
  }

  /** Returns a device that the user may control. Refuses if it is offline. */
  function requireOnlineDevice(userId: number, id: string) {
    const device = access.requireDevice(userId, id)
    return device.state === 'online' ? device : refuse(NOT_POSSIBLE, '设备离线，无法控制')
  }

  const getUserIdUnlessOwner = ({ owner }: Device, userId: number) => (owner === userId ? undefined : userId)

  /**
   * Applies a command to a device. A command for the light changes only the selected lamp if a user sends it, and all
   * lamps if a scene does. Only commands of scenes have a `cause`.
   */
  function applyCommand(
    device: Device,
    commandId: string,
    getChangedDevice: (device: Device) => Device,
    cause: string,
    time: number,
  ) {
    return saveChangedDevice(
      device,
      cause && isLampCommand(commandId) ? applyToAllLamps(device, getChangedDevice, time) : getChangedDevice(device),
      time,
    )
  }

  function writeProperty(device: Device, propertyId: string, newValue: unknown, userId: number, cause = '') {
    const now = Date.now()
    const { property, value } = parsePropertyValue(device, propertyId, newValue)
    const guest = getUserIdUnlessOwner(device, userId)
    const updated = applyCommand(
      device,
      propertyId,
      (target) => applyPropertyChange(target, property.id, value, now),
      cause,
      now,
    )
    const content = cause + formatNameAndValue(property, value)
    logs.add({ deviceId: device.id, type: 'WRITE_PROPERTY', item: property.id, content, guest, createTime: now })
    // The owner relies on the alarm, so they get a notice when another user changes its limit.
    if (guest && isAlarmLimit(property.id) && value !== device.values[property.id]) {
      const noticeText = `${content}（${device.name}），由${accounts.get(guest)!.nickname}调整`
      const page = buildSpacePagePath(access.findSpaceId(BINDING.DEVICE, device.id))
      addNotice(store, device.owner, '告警阈值已调整', noticeText, page, {
        by: guest,
        deed: `${device.id}/${property.id}`,
      })
    }
    return getDeviceValues(updated, now)
  }

  function callFunction(device: Device, functionId: string, inputValues: DeviceValues, userId: number, cause = '') {
    const now = Date.now()
    const { task, inputs } = parseFunctionInputs(device, functionId, inputValues)
    const guest = getUserIdUnlessOwner(device, userId)
    applyCommand(device, functionId, (target) => applyFunctionCall(target, task.id, inputs, now), cause, now)
    const content =
      cause +
      [
        task.name,
        ...task.inputs.map((inputDefinition) => formatNameAndValue(inputDefinition, inputs[inputDefinition.id])),
      ].join('，')
    logs.add({ deviceId: device.id, type: 'INVOKE_FUNCTION', item: task.id, content, guest, createTime: now })
  }

  api.get(toRoutePath(DEVICE.DETAIL), ({ user, input }) => {
    const record = toDeviceRecord(access.requireDevice(user.id, input.text('id')))
    // Here the state is an object, in lists it is a plain text. The app reads both forms.
    return ok({ ...record, state: { value: record.state } })
  })

  api.get(toRoutePath(DEVICE.STATE), ({ user, input }) => ok(access.requireDevice(user.id, input.text('id')).state))

  api.post(DEVICE.STATE_DETAIL, { config: { free: true } }, ({ user, body }) => {
    const found = [body].flat().map((id) => access.findDevice(user.id, String(id)))
    // The text contains the time zone, because the phone may be in another one.
    const formatTime = (time: number) => (time ? new Date(time).toISOString() : '')
    return ok(
      found.flatMap((device) =>
        device ? { id: device.id, state: device.state, offlineTimeDate: formatTime(device.offlineTime) } : [],
      ),
    )
  })

  api.post(DEVICE.QUERY, ({ user, input }) => {
    const terms = [input.fields.terms ?? []].flat().filter(Boolean) as {
      column: 'productId'
      value: string | string[]
    }[]
    const found = table
      .where('owner', user.id)
      .filter((device) => terms.every(({ column, value }) => [value].flat().includes(device[column])))
      .reverse()
    const pageIndex = input.number('pageIndex') ?? 0
    const pageSize = input.number('pageSize') ?? 10
    const page = found.slice(pageIndex * pageSize, (pageIndex + 1) * pageSize)
    return ok({ data: page.map(toDeviceRecord), total: found.length, pageIndex, pageSize })
  })

  api.get(toRoutePath(DEVICE.GET_PRODUCT), ({ input }) => {
    const product = findProduct(input.text('id')) ?? refuse(GONE, '产品不存在')
    const { id, name, photoUrl } = product
    return ok({ id, name, photoUrl, metadata: serializeThingModel(product) })
  })

  api.get(toRoutePath(DEVICE.PROPERTIES), ({ user, input }) => {
    const values = getDeviceValues(access.requireDevice(user.id, input.text('deviceId')), Date.now())
    return ok(Object.entries(values).map(([property, value]): DeviceProperty => ({ property, value })))
  })

  api.post(toRoutePath(DEVICE.PROPERTY_SET), ({ user, input }) => {
    const device = requireOnlineDevice(user.id, input.text('deviceId'))
    return ok([writeProperty(device, input.text('propertyId'), input.fields.value, user.id)])
  })

  api.post(toRoutePath(DEVICE.FUNCTION), ({ user, input }) => {
    callFunction(requireOnlineDevice(user.id, input.text('deviceId')), input.text('functionId'), input.fields, user.id)
    return ok([])
  })

  bus.on('operate-device', ({ userId, deviceId, cause, propertyId, value, functionId, inputs = {} }) => {
    const device = requireOnlineDevice(userId, deviceId)
    if (functionId) callFunction(device, functionId, inputs, userId, `${cause}：`)
    if (propertyId) writeProperty(device, propertyId, value, userId, `${cause}：`)
  })

  bus.on('control-device', ({ id, online, properties = {}, event }) => {
    const now = Date.now()
    let device = table.get(id) ?? refuse(GONE, 'no such device')
    if (online !== undefined) {
      const previousDevice = device
      device = table.update(id, online ? { state: 'online', onlineTime: now } : { state: 'offline', offlineTime: now })
      readingHistory.saveReadingChange(previousDevice, device, now)
      deviceSocket.sendState(device)
    }
    const changedDevice = Object.entries(properties).reduce(
      (target, [property, value]) => applyPropertyChange(target, property, value, now),
      device,
    )
    if (changedDevice !== device) saveChangedDevice(device, changedDevice, now)
    if (event) {
      const { eventId, data } =
        typeof event === 'string' ? { eventId: event } : (event as { eventId: string; data?: unknown })
      reportEvent(device, eventId, data)
    }
  })
}
