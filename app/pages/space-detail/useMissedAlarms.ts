import { watch, type Ref } from 'vue'
import { askUnbidden, useWhileShown } from '../../composables/useUpkeep'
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
  isNetworkConnected: Readonly<Ref<boolean>>
}

/** ms. A lost network may have been gone for so long before anybody noticed. */
const UNNOTICED = 20_000
/** ms that an alarm may take from the backend to this page. */
const ON_ITS_WAY = 5000
const UNTIL_NEXT_TRY = 10_000

/** Alarms come over a socket that tells only who listens: what was raised while nobody did is told afterwards. */
export function useMissedAlarms({ space, link, notices, isNetworkConnected }: Needs): void {
  /** Since when nobody listens, or did until a moment ago, by this phone's clock; 0 when nothing can be missing. */
  let deafSince = 0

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

  /** Of an alarm that was raised at that time: it came over the socket all the same, or another like it did since. */
  const isTold = ({ deviceName, eventId }: DeviceNotice, time: number) =>
    notices.messageQueue.value.some(
      (one) => one.timestamp >= time - ON_ITS_WAY && one.deviceName === deviceName && one.eventId === eventId,
    )

  async function tellMissed() {
    if (!deafSince) return
    const since = deafSince
    deafSince = 0
    try {
      const { data } = await askUnbidden(() => listNotices({ type: SYSTEM, pageNo: 1, pageSize: 20 }))
      // One of the two clocks may be wrong.
      const ahead = Date.now() - (data?.now ?? Date.now())
      const missed = (data?.list ?? []).flatMap((notice) => {
        const time = (parseTime(notice.createTime)?.getTime() ?? 0) + ahead
        return time < since - UNNOTICED ? [] : alarmOf(notice).filter((alarm) => !isTold(alarm, time))
      })
      // What happened again and again is told once, and what is grave before all else.
      const each = [...new Map(missed.map((alarm) => [alarm.content, alarm])).values()].sort(
        (one, other) => Number(other.type === 'emergency') - Number(one.type === 'emergency'),
      )
      for (const alarm of each.slice(0, MOST_AT_ONCE).reverse()) notices.showMessagePopup(alarm)
    } catch (failure) {
      deafSince = since
      log('warn', 'space-detail/missed-alarms', failure)
    }
  }

  const noteSilence = () => void (deafSince ||= Date.now())
  onHide(noteSilence)
  onShow(tellMissed)
  watch(isNetworkConnected, (isConnected) => (isConnected ? tellMissed() : noteSilence()))
  useWhileShown(UNTIL_NEXT_TRY, tellMissed)
}
