import { askUnbidden } from '../../composables/useUpkeep'
import { eventConfigOf } from '../../data/devices/device-messages'
import { parseTime } from '../../data/general/time-labels'
import { listNotices, type NoticeRecord } from '../../data/users/notice'
import { log } from '../../shell/log'
import { onHide, onShow } from '../../shell/page'
import { parseQuery } from '../../shell/page-stack'
import { MOST_AT_ONCE, type PageNotices } from './cards/usePageNotices'
import type { DeviceLink } from './device-link/device-link'
import { TITLES, type DeviceNotice } from './device-link/frames'
import type { Space } from './useSpace'

const SYSTEM = '1'

interface Needs {
  space: Space
  link: DeviceLink
  notices: PageNotices
}

/** Alarms come over a socket that tells only who listens: what was raised while nobody did is told on return. */
export function useMissedAlarms({ space, link, notices }: Needs): void {
  let leftAt = 0

  /** The alarm of a device on this page; its notice is called "device：what happened". */
  function alarmOf({ templateTitle = '', templateContent, page = '' }: NoticeRecord): DeviceNotice[] {
    const device = link.devices.value.find(({ name }) => name && templateTitle.startsWith(`${name}：`))
    // In another space a device may have the same name.
    const { spaceId = space.id } = parseQuery(page.split('?')[1] ?? '')
    if (!device || spaceId !== space.id) return []
    const name = templateTitle.slice(device.name.length + 1)
    const { events } = link.modelOf(device)
    const eventId = events.find((one) => one.name === name)?.id ?? ''
    const type = eventConfigOf(eventId, events).level === 'emergency' ? 'emergency' : 'warning'
    const content = `[${device.name}] ${[name, templateContent].filter(Boolean).join(': ')}`
    return [{ type, title: TITLES[type], content, eventId, deviceName: device.name, data: {} }]
  }

  async function tellSince(since: number) {
    /** It came over the socket all the same. */
    const isTold = ({ deviceName, eventId }: DeviceNotice) =>
      notices.messageQueue.value.some(
        (one) => one.timestamp >= since && one.deviceName === deviceName && one.eventId === eventId,
      )
    try {
      const { data } = await askUnbidden(() => listNotices({ type: SYSTEM, pageNo: 1, pageSize: 20 }))
      const missed = (data?.list ?? [])
        .filter(({ createTime }) => (parseTime(createTime)?.getTime() ?? 0) >= since)
        .flatMap(alarmOf)
        .filter((alarm) => !isTold(alarm))
      // What happened again and again is told once, and what is grave before all else.
      const each = [...new Map(missed.map((alarm) => [alarm.content, alarm])).values()].sort(
        (one, other) => Number(other.type === 'emergency') - Number(one.type === 'emergency'),
      )
      for (const alarm of each.slice(0, MOST_AT_ONCE).reverse()) notices.showMessagePopup(alarm)
    } catch (failure) {
      log('warn', 'space-detail/missed-alarms', failure)
    }
  }

  onHide(() => void (leftAt = Date.now()))
  onShow(() => {
    if (leftAt) void tellSince(leftAt)
    leftAt = 0
  })
}
