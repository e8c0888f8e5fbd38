import { withoutOfflineToasts } from '../../../composables/useAutoRefresh'
import type { DeviceRecord } from '../../../data/devices/device'
import { getSessionNumber } from '../../../services/session'
import { createCardDevices } from './card-devices'
import type { Place } from './choices'
import { createDeviceNews } from './device-news'
import { createDeviceOrders } from './device-orders'
import { createDeviceReader } from './device-reader'
import { createDeviceStore } from './device-store'
import type { DeviceNotice } from './frames'

const REFRESH = 3000

export interface LinkHost {
  /** Whose choices are remembered. */
  place: () => Place
  /** Devices whose readings stand beside the space. */
  readings: () => readonly string[]
  showMessagePopup: (notice: DeviceNotice) => void
}

/**
 * The space page's connection to its devices. It reads them every three seconds while the page is shown, hears what all
 * of them report, and hands each card the device that it works on (`deviceFor`).
 */
export function createDeviceLink(host: LinkHost) {
  const session = getSessionNumber()
  const store = createDeviceStore()
  const reader = createDeviceReader(store)
  const news = createDeviceNews(reader, store, host.showMessagePopup)
  const orders = createDeviceOrders(reader, store)
  const cardDevices = createCardDevices({ reader, store, orders, place: host.place })
  const { devices, findDevice, modelOf, readQuietly } = reader
  const { cards, deviceFor, isDeviceSwitching } = cardDevices

  let isShown = false
  let timer: ReturnType<typeof setInterval> | undefined

  /** Everything that is on the screen, anew. */
  const refresh = () => reader.refresh([...[...cards.values()].map((one) => one.id), ...host.readings()])

  function connect(): void {
    if (isShown && devices.value.length) news.connect()
  }

  return {
    devices,
    isDeviceSwitching,
    findDevice,
    modelOf,
    deviceFor,
    cards,
    refresh,
    connections: news.connections,

    /** What a device last said of itself; undefined while that is not known. Reactive. */
    latest: store.told,

    /** It is not known yet what some device can do. */
    isComing: reader.isComing,

    /**
     * Takes the space's devices. Settles when it is known what they can do and say. While the list is only remembered,
     * cards may still go to another device.
     */
    async takeDevices(list: readonly DeviceRecord[], isRemembered = false): Promise<void> {
      const isFirst = !devices.value.length
      for (const { id } of devices.value) if (!list.some((one) => one.id === id)) store.forget(id)
      const unread = list.filter(({ id }) => !findDevice(id))
      cardDevices.recall()
      for (const { id } of unread) store.restore(id)
      devices.value = list
      news.follow(list)
      if (isFirst) connect()

      const readings = unread.map(({ id }) => readQuietly(id))
      await reader.readModels()
      if (!isRemembered) cardDevices.settle()
      await Promise.all(readings)
    },

    /** On every show: the truth by the shortest way, whatever was missed, and a socket that surely works. */
    resume(): void {
      isShown = true
      reader.expectNothing()
      refresh()
      connect()
      clearInterval(timer)
      let last = Date.now()
      timer = setInterval(() => {
        const now = Date.now()
        // Time jumps while the phone sleeps, and connections die.
        if (now - last > 3 * REFRESH) connect()
        else news.check()
        last = now
        withoutOfflineToasts(refresh)
      }, REFRESH)
    },

    /** On hide: ends the refresh; the socket stays, so that alarms still arrive. */
    suspend(): void {
      isShown = false
      clearInterval(timer)
      // The page is also hidden because its user has signed out.
      if (session === getSessionNumber()) store.save()
    },

    /** On unload. */
    close(): void {
      isShown = false
      clearInterval(timer)
      news.disconnect()
      store.close()
    },
  }
}

export type DeviceLink = ReturnType<typeof createDeviceLink>
