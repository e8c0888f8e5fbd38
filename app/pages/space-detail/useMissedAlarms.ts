import { watch } from 'vue'
import { withoutOfflineToasts, useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { isOnline } from '../../data/devices/device'
import { parseTime } from '../../data/general/time-labels'
import { listNotices, type NoticeRecord } from '../../data/users/notice'
import { log } from '../../shell/log'
import { onHide } from '../../shell/page'
import { NEWS, type PageNotices } from './cards/usePageNotices'
import type { DeviceLink } from './device-link/device-link'
import { isSameAlarm, createNotice, type DeviceNotice } from './device-link/frames'

const SYSTEM_NOTICE_TYPE = '1'

interface MissedAlarmsOptions {
  link: DeviceLink
  notices: PageNotices
}

/** ms that an alarm may take to this page, and the answer by which the two clocks are compared. */
const MAX_DELAY_MS = 60_000
const RETRY_INTERVAL_MS = 10_000

/**
 * Alarms come over a socket that tells only who listens: what was raised while nobody did pops up afterwards, once on
 * each phone, unless its user has read it in the notice centre.
 */
export function useMissedAlarms({ link, notices }: MissedAlarmsOptions): void {
  let mayHaveMissedAlarms = true

  function toAlarm({ deed = '' }: NoticeRecord): DeviceNotice | null {
    const [deviceId, eventId] = deed.split(' ')
    const device = link.findDevice(deviceId)
    const { events } = link.getModel(device)
    return device && events.some(({ id }) => id === eventId)
      ? createNotice({ name: device.name, events }, eventId)
      : null
  }

  /** Such an alarm has popped up on this phone since. What lies in the future a wrong clock has written. */
  const wasShown = (alarm: DeviceNotice, time: number) =>
    notices.messageQueue.value.some(
      (one) => isSameAlarm(one, alarm) && one.timestamp >= time - MAX_DELAY_MS && one.timestamp <= Date.now(),
    )

  /** A device that is back is not missed any more. */
  const isOutdated = ({ deviceName, eventId }: DeviceNotice) =>
    eventId === 'device_offline' && !link.devices.value.some((one) => one.name === deviceName && !isOnline(one))
  watch(link.devices, () => notices.dismissPopups(isOutdated))

  /** What an alarm is called, and how grave it is, only the devices can say. */
  const areDevicesReady = () => link.devices.value.length > 0 && !link.hasUnknownModels.value

  async function showMissedAlarms() {
    if (!mayHaveMissedAlarms || !areDevicesReady()) return
    mayHaveMissedAlarms = false
    try {
      const [{ data }] = await withoutOfflineToasts(() =>
        Promise.all([listNotices({ type: SYSTEM_NOTICE_TYPE, pageNo: 1, pageSize: 100 }), link.refresh()]),
      )
      const now = data?.now ?? Date.now()
      for (const notice of (data?.list ?? []).reverse()) {
        const age = now - Number(parseTime(notice.createTime))
        const time = Date.now() - age
        const alarm = !notice.readStatus && age < NEWS && toAlarm(notice)
        if (alarm && !isOutdated(alarm) && !wasShown(alarm, time)) notices.showMessagePopup(alarm, time)
      }
    } catch (failure) {
      mayHaveMissedAlarms = true
      log('warn', 'space-detail/missed-alarms', failure)
    }
  }

  onHide(() => void (mayHaveMissedAlarms = true))
  watch(link.connectionCount, () => {
    mayHaveMissedAlarms = true
    void showMissedAlarms()
  })
  watch(areDevicesReady, () => void (link.connectionCount.value && showMissedAlarms()))
  // After a lost answer, and where no socket gets through.
  useIntervalWhileShown(RETRY_INTERVAL_MS, showMissedAlarms)
}
