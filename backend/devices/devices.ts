import type { DeviceProperty, DeviceRecord } from '../../app/data/devices/device'
import { BINDING } from '../../app/data/general/codes'
import { DEVICE } from '../../app/services/endpoints/devices'
import { ACCOUNTS } from '../users/accounts'
import { every } from '../core/every'
import { type Area, NOT_POSSIBLE, ok, refuse, route, GONE } from '../core/area'
import { describe, DEVICE_LOGS } from './device-logs'
import { readingsOf } from './device-readings'
import {
  alarmsOf,
  called,
  changed,
  functionOf,
  isAlarmLimit,
  isMissed,
  isOfLamps,
  litAlike,
  settingOf,
  type Values,
  valuesOf,
} from './device-simulation'
import { openDeviceSocket } from './device-socket'
import { type Device, DEVICES, createSpaceAccess, buildSpacePagePath, SPACES } from '../spaces/space-access'
import { notify } from '../users/notices'
import { type Product, productOf } from './products'
import { scenesWaitingFor } from './scene-runner'

const MINUTE = 60_000

const thingModelOf = ({ properties, functions, events }: Product) => JSON.stringify({ properties, functions, events })

/** Simulated devices: what they are, what they report, and what users tell them. */
export const devices: Area = (backend) => {
  const { api, store, bus } = backend
  const all = store.open(DEVICES)
  const logs = store.open(DEVICE_LOGS)
  const accounts = store.open(ACCOUNTS)
  const spaces = store.open(SPACES)
  const access = createSpaceAccess(store)
  const readings = readingsOf(store)
  const live = openDeviceSocket(backend)

  function recordOf({ id, owner, name, productId, state, createTime, onlineTime, offlineTime }: Device): DeviceRecord {
    const { name: productName, photoUrl } = productOf(productId)!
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

  function update(device: Device, next: Device, now: number) {
    const updated = all.update(device.id, next)
    readings.keep(device, updated, now)
    live.changes(updated, valuesOf(device, now), valuesOf(updated, now))
    checkAlarms(updated, now)
    return updated
  }

  function checkAlarms(device: Device, now: number) {
    if (isMissed(device, now)) raise(all.update(device.id, { missedSince: device.offlineTime }), 'device_offline')
    const { state, alarms: known = {} } = device
    const alarms = state === 'online' ? alarmsOf(device, now) : known
    if (JSON.stringify(alarms) === JSON.stringify(known)) return
    all.update(device.id, { alarms })
    for (const id of Object.keys(alarms)) if (!(id in known)) raise(device, id)
  }
  // Readings drift past their limits without anybody touching the record.
  every(MINUTE, backend, () => all.all().forEach((device) => checkAlarms(device, Date.now())))

  /** Something happened at a device: who is looking learns it at once, its people also later. */
  function raise(device: Device, eventId: string, data?: unknown) {
    live.event(device, eventId, data)
    const event = productOf(device.productId)!.events.find((one) => one.id === eventId)
    if (event && event.level !== 'info') {
      const page = buildSpacePagePath(access.findSpaceId(BINDING.DEVICE, device.id))
      const title = `${device.name}：${event.name}`
      for (const userId of access.getDeviceUserIds(device)) {
        const still = eventId === 'device_offline' ? scenesWaitingFor(store, userId, device.id) : []
        // A heater that such a scene has switched on stays on.
        const names = still.map(({ name }) => `“${name}”`).join('')
        const advice = (names && `智能场景${names}暂停，它控制的设备保持现状。`) + (event.description ?? '')
        notify(store, userId, title, advice, page, { by: device.owner, deed: `${device.id} ${eventId}` })
      }
    }
  }

  /** A device that a user may operate, and can. */
  function reachable(userId: number, id: string) {
    const device = access.requireDevice(userId, id)
    return device.state === 'online' ? device : refuse(NOT_POSSIBLE, '设备离线，无法控制')
  }

  const guestOf = ({ owner }: Device, userId: number) => (owner === userId ? undefined : userId)

  /** Whoever taps has chosen a lamp; a scene, which has a cause to name, means them all. */
  function change(device: Device, id: string, deed: (device: Device) => Device, cause: string, now: number) {
    return update(device, cause && isOfLamps(id) ? litAlike(device, deed, now) : deed(device), now)
  }

  function write(device: Device, id: string, given: unknown, userId: number, cause = '') {
    const now = Date.now()
    const { property, value } = settingOf(device, id, given)
    const guest = guestOf(device, userId)
    const updated = change(device, id, (one) => changed(one, property.id, value, now), cause, now)
    const content = cause + describe(property, value)
    logs.add({ deviceId: device.id, type: 'WRITE_PROPERTY', item: property.id, content, guest, createTime: now })
    // The owner relies on the alarm.
    if (guest && isAlarmLimit(property.id) && value !== device.values[property.id]) {
      const told = `${content}（${device.name}），由${accounts.get(guest)!.nickname}调整`
      const page = buildSpacePagePath(access.findSpaceId(BINDING.DEVICE, device.id))
      notify(store, device.owner, '告警阈值已调整', told, page, { by: guest, deed: `${device.id}/${property.id}` })
    }
    return valuesOf(updated, now)
  }

  function call(device: Device, id: string, given: Values, userId: number, cause = '') {
    const now = Date.now()
    const { task, inputs } = functionOf(device, id, given)
    const guest = guestOf(device, userId)
    change(device, id, (one) => called(one, task.id, inputs, now), cause, now)
    const content = cause + [task.name, ...task.inputs.map((one) => describe(one, inputs[one.id]))].join('，')
    logs.add({ deviceId: device.id, type: 'INVOKE_FUNCTION', item: task.id, content, guest, createTime: now })
  }

  api.get(route(DEVICE.DETAIL), ({ user, input }) => {
    const record = recordOf(access.requireDevice(user.id, input.text('id')))
    // The state may come in two forms: in lists it is the plain word.
    return ok({ ...record, state: { value: record.state } })
  })

  api.get(route(DEVICE.STATE), ({ user, input }) => ok(access.requireDevice(user.id, input.text('id')).state))

  api.post(DEVICE.STATE_DETAIL, { config: { free: true } }, ({ user, body }) => {
    const found = [body].flat().map((id) => access.findDevice(user.id, String(id)))
    // With its zone: the phone may be in another.
    const textOf = (time: number) => (time ? new Date(time).toISOString() : '')
    return ok(
      found.flatMap((one) => (one ? { id: one.id, state: one.state, offlineTimeDate: textOf(one.offlineTime) } : [])),
    )
  })

  api.post(DEVICE.QUERY, ({ user, input }) => {
    const terms = [input.all.terms ?? []].flat().filter(Boolean) as { column: 'productId'; value: string | string[] }[]
    const found = all
      .where('owner', user.id)
      .filter((one) => terms.every(({ column, value }) => [value].flat().includes(one[column])))
      .reverse()
    const pageIndex = input.number('pageIndex') ?? 0
    const pageSize = input.number('pageSize') ?? 10
    const page = found.slice(pageIndex * pageSize, (pageIndex + 1) * pageSize)
    return ok({ data: page.map(recordOf), total: found.length, pageIndex, pageSize })
  })

  api.get(route(DEVICE.GET_PRODUCT), ({ input }) => {
    const product = productOf(input.text('id')) ?? refuse(GONE, '产品不存在')
    const { id, name, photoUrl } = product
    return ok({ id, name, photoUrl, metadata: thingModelOf(product) })
  })

  api.get(route(DEVICE.PROPERTIES), ({ user, input }) => {
    const values = valuesOf(access.requireDevice(user.id, input.text('deviceId')), Date.now())
    return ok(Object.entries(values).map(([property, value]): DeviceProperty => ({ property, value })))
  })

  api.post(route(DEVICE.PROPERTY_SET), ({ user, input }) => {
    const device = reachable(user.id, input.text('deviceId'))
    return ok([write(device, input.text('propertyId'), input.all.value, user.id)])
  })

  api.post(route(DEVICE.FUNCTION), ({ user, input }) => {
    call(reachable(user.id, input.text('deviceId')), input.text('functionId'), input.all, user.id)
    return ok([])
  })

  bus.on('operate-device', ({ userId, deviceId, cause, propertyId, value, functionId, inputs = {} }) => {
    const device = reachable(userId, deviceId)
    if (functionId) call(device, functionId, inputs, userId, `${cause}：`)
    if (propertyId) write(device, propertyId, value, userId, `${cause}：`)
  })

  bus.on('control-device', ({ id, online, properties = {}, event }) => {
    const now = Date.now()
    let device = all.get(id) ?? refuse(GONE, 'no such device')
    if (online !== undefined) {
      const before = device
      device = all.update(id, online ? { state: 'online', onlineTime: now } : { state: 'offline', offlineTime: now })
      readings.keep(before, device, now)
      live.state(device)
    }
    const next = Object.entries(properties).reduce(
      (one, [property, value]) => changed(one, property, value, now),
      device,
    )
    if (next !== device) update(device, next, now)
    if (event) {
      const { eventId, data } =
        typeof event === 'string' ? { eventId: event } : (event as { eventId: string; data?: unknown })
      raise(device, eventId, data)
    }
  })
}
