import { watch } from 'vue'
import { withoutOfflineToasts, useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { isOnline } from '../../data/devices/device'
import { parseTime } from '../../data/general/time-labels'
import { listNotices, type NoticeRecord } from '../../data/users/notice'
import { log } from '../../shell/log'
import { onHide } from '../../shell/page'
import { MAX_POPUP_AGE_MS, type PageNotices } from './cards/usePageNotices'
import type { DeviceLink } from './device-link/device-link'
import { isSameAlarm, createEventNotice, type DeviceNotice } from './device-link/device-events'

/** Alarms of devices are system notices. */
const SYSTEM_NOTICE_TYPE = '1'

interface MissedAlarmsOptions {
  link: DeviceLink
  notices: PageNotices
}

/**
 * Largest difference between the times of a notice and of the popup for the same alarm. Both times are inexact, because
 * messages from the backend take a while to arrive.
 */
const MAX_DELAY_MS = 60_000
const RETRY_INTERVAL_MS = 10_000

/**
 * Shows alarms that devices have sent while the space page was not connected to them. They are loaded from the notice
 * centre. Each alarm pops up once on each phone, unless the user has already read it in the notice centre.
 */
export function useMissedAlarms({ link, notices }: MissedAlarmsOptions): void {
  let mayHaveMissedAlarms = true

  /** Converts a notice into an alarm. Returns null if it isn't about an event of a device in this space. */
  function toDeviceAlarm(notice: NoticeRecord): DeviceNotice | null {
    const [deviceId, eventId] = (notice.deed ?? '').split(' ')
    const device = link.findDevice(deviceId)
    const { events } = link.getThingModel(device)
    return device && events.some(({ id }) => id === eventId)
      ? createEventNotice({ name: device.name, events }, eventId)
      : null
  }

  /**
   * Whether an alarm has already popped up on this phone. Popups with a time in the future are ignored, because the
   * phone's clock was wrong when they were stored.
   */
  const wasAlarmShown = (alarm: DeviceNotice, alarmTime: number) =>
    notices.messageQueue.value.some(
      (message) =>
        isSameAlarm(message, alarm) && message.timestamp >= alarmTime - MAX_DELAY_MS && message.timestamp <= Date.now(),
    )

  /** Whether an alarm says that a device is offline although it is online again. */
  const isAlarmOutdated = ({ deviceName, eventId }: DeviceNotice) =>
    eventId === 'device_offline' &&
    !link.devices.value.some((device) => device.name === deviceName && !isOnline(device))
  watch(link.devices, () => notices.dismissPopups(isAlarmOutdated))

  /** Whether the devices and their thing models are loaded. These contain the name and the severity of each alarm. */
  const areDevicesLoaded = () => link.devices.value.length > 0 && !link.hasUnknownThingModels.value

  async function showMissedAlarms() {
    if (!mayHaveMissedAlarms || !areDevicesLoaded()) return
    mayHaveMissedAlarms = false
    try {
      const [{ data }] = await withoutOfflineToasts(() =>
        Promise.all([listNotices({ type: SYSTEM_NOTICE_TYPE, pageNo: 1, pageSize: 100 }), link.refresh()]),
      )
      const now = data?.now ?? Date.now()
      for (const notice of (data?.list ?? []).reverse()) {
        const age = now - Number(parseTime(notice.createTime))
        const time = Date.now() - age
        const alarm = !notice.readStatus && age < MAX_POPUP_AGE_MS && toDeviceAlarm(notice)
        if (alarm && !isAlarmOutdated(alarm) && !wasAlarmShown(alarm, time)) notices.showMessagePopup(alarm, time)
      }
    } catch (failure) {
      mayHaveMissedAlarms = true
      log('warn', 'space-detail/missed-alarms', failure)
    }
  }

  onHide(() => void (mayHaveMissedAlarms = true))
  function showAlarmsMissedBeforeConnection() {
    mayHaveMissedAlarms = true
    void showMissedAlarms()
  }
  watch(link.connectionCount, showAlarmsMissedBeforeConnection)
  watch(areDevicesLoaded, () => void (link.connectionCount.value && showMissedAlarms()))
  // Tries again after an error. In a network that blocks websockets, only this timer loads the missed alarms, because
  // there is no connection that could start it.
  useIntervalWhileShown(RETRY_INTERVAL_MS, showMissedAlarms)
}
