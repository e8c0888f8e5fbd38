import { watch } from 'vue'
import { withoutOfflineToasts, useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { isOnline } from '../../data/devices/device'
import { parseTime } from '../../data/general/time-labels'
import { listNotices, type NoticeRecord } from '../../data/users/notice'
import { log } from '../../shell/log'
import { onHide } from '../../shell/page'
import { NEWS, type PageNotices } from './cards/usePageNotices'
import type { DeviceLink } from './device-link/device-link'
import { isSameAlarm, noticeOf, type DeviceNotice } from './device-link/frames'

const SYSTEM = '1'

interface Needs {
  link: DeviceLink
  notices: PageNotices
}

/** ms that an alarm may take to this page, and the answer by which the two clocks are compared. */
const ON_ITS_WAY = 60_000
const UNTIL_NEXT_TRY = 10_000

/**
 * Alarms come over a socket that tells only who listens: what was raised while nobody did pops up afterwards, once on
 * each phone, unless its user has read it in the notice centre.
 */
export function useMissedAlarms({ link, notices }: Needs): void {
  let mayBeMissing = true

  function alarmOf({ deed = '' }: NoticeRecord): DeviceNotice | null {
    const [deviceId, eventId] = deed.split(' ')
    const device = link.findDevice(deviceId)
    const { events } = link.modelOf(device)
    return device && events.some(({ id }) => id === eventId) ? noticeOf({ name: device.name, events }, eventId) : null
  }

  /** Such an alarm has popped up on this phone since. What lies in the future a wrong clock has written. */
  const isTold = (alarm: DeviceNotice, time: number) =>
    notices.messageQueue.value.some(
      (one) => isSameAlarm(one, alarm) && one.timestamp >= time - ON_ITS_WAY && one.timestamp <= Date.now(),
    )

  /** A device that is back is not missed any more. */
  const isOver = ({ deviceName, eventId }: DeviceNotice) =>
    eventId === 'device_offline' && !link.devices.value.some((one) => one.name === deviceName && !isOnline(one))
  watch(link.devices, () => notices.dismissPopups(isOver))

  /** What an alarm is called, and how grave it is, only the devices can say. */
  const isReady = () => link.devices.value.length > 0 && !link.isComing.value

  async function tellMissed() {
    if (!mayBeMissing || !isReady()) return
    mayBeMissing = false
    try {
      const [{ data }] = await withoutOfflineToasts(() =>
        Promise.all([listNotices({ type: SYSTEM, pageNo: 1, pageSize: 100 }), link.refresh()]),
      )
      const now = data?.now ?? Date.now()
      for (const notice of (data?.list ?? []).reverse()) {
        const age = now - Number(parseTime(notice.createTime))
        const time = Date.now() - age
        const alarm = !notice.readStatus && age < NEWS && alarmOf(notice)
        if (alarm && !isOver(alarm) && !isTold(alarm, time)) notices.showMessagePopup(alarm, time)
      }
    } catch (failure) {
      mayBeMissing = true
      log('warn', 'space-detail/missed-alarms', failure)
    }
  }

  onHide(() => void (mayBeMissing = true))
  watch(link.connections, () => {
    mayBeMissing = true
    void tellMissed()
  })
  watch(isReady, () => void (link.connections.value && tellMissed()))
  // After a lost answer, and where no socket gets through.
  useIntervalWhileShown(UNTIL_NEXT_TRY, tellMissed)
}
