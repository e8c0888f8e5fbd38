import { watch, type Ref } from 'vue'
import { askUnbidden, useWhileShown } from '../../composables/useUpkeep'
import { eventConfigOf } from '../../data/devices/device-messages'
import { atHome } from '../../data/general/home-clock'
import { formatTime, parseTime } from '../../data/general/time-labels'
import { listNotices, type NoticeRecord } from '../../data/users/notice'
import { log } from '../../shell/log'
import { onHide, onShow } from '../../shell/page'
import { parseQuery } from '../../shell/page-stack'
import { storage } from '../../shell/storage'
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
/** ms. An older alarm is left to the notice centre. */
const LONGEST = 7 * 24 * 3_600_000
/** ms. From then on an alarm says when it was: it may be over. */
const LONG_AGO = 3_600_000
/** ms that an alarm may take from the backend to this page. */
const ON_ITS_WAY = 5000
const UNTIL_NEXT_TRY = 10_000

/**
 * Alarms come over a socket that tells only who listens: what was raised while nobody did is told afterwards, also on a
 * page that has just been opened, unless the user has read it elsewhere.
 */
export function useMissedAlarms({ space, link, notices, isNetworkConnected }: Needs): void {
  /** Since when nobody listens, or did until a moment ago, by this phone's clock; 0 when nothing can be missing. */
  let deafSince = Date.now() - LONGEST
  /** Until when all alarms of this space have been told on this phone, on an earlier visit. */
  const heardKey = () => `alarms_heard_${space.id}`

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

  /** What an alarm is called, and how grave it is, only the devices can say. */
  const isReady = () => link.devices.value.length > 0 && !link.isComing.value

  async function tellMissed() {
    if (!deafSince || !isReady()) return
    const since = deafSince
    const heard = storage.get<number>(heardKey()) || 0
    // This phone's clock may have been ahead for a moment.
    const from = (heard > Date.now() ? since : Math.max(since, heard)) - UNNOTICED
    deafSince = 0
    try {
      const { data } = await askUnbidden(() => listNotices({ type: SYSTEM, pageNo: 1, pageSize: 20 }))
      // One of the two clocks may be wrong.
      const ahead = Date.now() - (data?.now ?? Date.now())
      const missed = (data?.list ?? []).flatMap((notice) => {
        const time = (parseTime(notice.createTime)?.getTime() ?? 0) + ahead
        if (notice.readStatus || time < from) return []
        const when = Date.now() - time > LONG_AGO ? `（${formatTime(atHome(time - ahead), 'M月D日 HH:mm')}）` : ''
        return alarmOf(notice)
          .filter((alarm) => !isTold(alarm, time))
          .map((alarm) => ({ ...alarm, content: alarm.content + when }))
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

  function noteSilence() {
    if (deafSince) return
    deafSince = Date.now()
    storage.trySet(heardKey(), deafSince)
  }
  onHide(noteSilence)
  onShow(tellMissed)
  watch(isNetworkConnected, (isConnected) => (isConnected ? tellMissed() : noteSilence()))
  watch(isReady, tellMissed)
  useWhileShown(UNTIL_NEXT_TRY, tellMissed)
}
