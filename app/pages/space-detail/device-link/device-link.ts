import { withoutOfflineToasts } from '../../../composables/useAutoRefresh'
import type { DeviceRecord } from '../../../data/devices/device'
import { getCurrentSessionId } from '../../../services/session'
import { createCardRegistry } from './card-registry'
import type { PetAndSpaceIds } from './device-choices'
import { createReportReceiver } from './report-receiver'
import { createCommandSender } from './command-sender'
import { createDeviceReader } from './device-reader'
import { createDeviceValueStore } from './device-store'
import type { DeviceNotice } from './device-events'

const REFRESH_INTERVAL_MS = 3000

export interface DeviceLinkOptions {
  /** Returns the pet and space of the page. The devices that the user selects are stored for them. */
  getPetAndSpaceIds: () => PetAndSpaceIds
  /** Returns the ids of the devices whose readings are shown next to the space's picture. */
  getSensorDeviceIds: () => readonly string[]
  showMessagePopup: (notice: DeviceNotice) => void
}

/**
 * Connects the space page to the devices of the space. Requests their values every three seconds while the page is
 * visible, receives their reports over a websocket, and gives each card the device that it controls.
 */
export function createDeviceLink(options: DeviceLinkOptions) {
  const sessionNumber = getCurrentSessionId()
  const store = createDeviceValueStore()
  const reader = createDeviceReader(store)
  const reportReceiver = createReportReceiver(reader, store, options.showMessagePopup)
  const commandSender = createCommandSender(reader, store)
  const { getPetAndSpaceIds } = options
  const cardRegistry = createCardRegistry({ reader, store, commandSender, getPetAndSpaceIds })
  const { devices, findDevice, getThingModel, tryReadDeviceValues } = reader
  const { devicesByCard, addCard, isDeviceSwitching } = cardRegistry

  let isPageShown = false
  let timer: ReturnType<typeof setInterval> | undefined

  /** Requests the values of all devices that the page shows, and the states of all devices. */
  const refreshShownDevices = () =>
    reader.refreshDevices([...[...devicesByCard.values()].map((device) => device.id), ...options.getSensorDeviceIds()])

  /** Opens a new websocket if the page is visible and has devices. */
  function connectToShownDevices(): void {
    if (isPageShown && devices.value.length) reportReceiver.openNewWebSocket()
  }

  return {
    devices,
    isDeviceSwitching,
    findDevice,
    getThingModel,
    addCard,
    devicesByCard,
    refresh: refreshShownDevices,
    connectionCount: reportReceiver.connectionCount,

    /** Returns the last value that a device has reported for a property, or undefined. Reactive. */
    getReportedValue: store.getReportedValue,

    /** Whether the thing model of a device is still missing, so that its cards can't be shown yet. */
    hasUnknownThingModels: reader.hasUnknownThingModels,

    /**
     * Sets the devices of the space. Resolves when their thing models and values are loaded. If the list comes from the
     * cache, cards may still change to another device, because the list may be outdated.
     */
    async setDevices(newDevices: readonly DeviceRecord[], areFromCache = false): Promise<void> {
      const isFirst = !devices.value.length
      for (const { id } of devices.value)
        if (!newDevices.some((device) => device.id === id)) store.removeReportedValues(id)
      const addedDevices = newDevices.filter(({ id }) => !findDevice(id))
      cardRegistry.loadSelectedDevices()
      for (const { id } of addedDevices) store.restoreCachedValues(id)
      devices.value = newDevices
      reportReceiver.followDevices(newDevices)
      if (isFirst) connectToShownDevices()

      const runningReads = addedDevices.map(({ id }) => tryReadDeviceValues(id))
      await reader.loadMissingThingModels()
      if (!areFromCache) cardRegistry.preventAutomaticDeviceChanges()
      await Promise.all(runningReads)
    },

    /**
     * Call this whenever the page becomes visible. Requests all values, because reports may have been missed, and opens
     * a new websocket, because the old one may be dead.
     */
    resumeUpdates(): void {
      isPageShown = true
      reader.forgetUnansweredRequests()
      refreshShownDevices()
      connectToShownDevices()
      clearInterval(timer)
      let lastTick = Date.now()
      function refreshDevicesAndReconnectIfNeeded() {
        const now = Date.now()
        // If much more time has passed than expected, the phone was asleep and the connection is probably dead.
        if (now - lastTick > 3 * REFRESH_INTERVAL_MS) connectToShownDevices()
        else reportReceiver.reconnectIfWebSocketIsDead()
        lastTick = now
        withoutOfflineToasts(refreshShownDevices)
      }
      timer = setInterval(refreshDevicesAndReconnectIfNeeded, REFRESH_INTERVAL_MS)
    },

    /** Call this when the page is hidden. Stops the refresh. The websocket stays open, so that alarms still arrive. */
    pauseUpdates(): void {
      isPageShown = false
      clearInterval(timer)
      // The page is also hidden when the user signs out. Their data must not be stored after that.
      if (sessionNumber === getCurrentSessionId()) store.cacheReportedValues()
    },

    /** Call this when the page is closed. */
    stopUpdates(): void {
      isPageShown = false
      clearInterval(timer)
      reportReceiver.disconnect()
      store.clearPendingValueTimers()
    },
  }
}

export type DeviceLink = ReturnType<typeof createDeviceLink>
