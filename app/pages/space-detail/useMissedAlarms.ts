import { askUnbidden } from '../../composables/useUpkeep'
import type { DeviceRecord } from '../../data/devices/device'
import { parseTime } from '../../data/general/time-labels'
import { listNotices, type NoticeRecord } from '../../data/users/notice'
import { log } from '../../shell/log'
import { onHide, onShow } from '../../shell/page'
import type { DeviceNotice } from './device-link/frames'

const SYSTEM = '1'
/** All at once would cover the page; the others stand in the notice centre. */
const MOST = 3

/** Alarms come over a socket that tells only who listens: what was raised while nobody did is told on return. */
export function useMissedAlarms(devices: () => readonly DeviceRecord[], show: (notice: DeviceNotice) => void): void {
  let leftAt = 0

  /** The alarm of a device on this page; its notice is called "device：what happened". */
  function alarmIn({ templateTitle = '', templateContent, createTime }: NoticeRecord, since: number): DeviceNotice[] {
    const device = devices().find(({ name }) => name && templateTitle.startsWith(`${name}：`))
    if (!device?.name || (parseTime(createTime)?.getTime() ?? 0) < since) return []
    const text = [templateTitle.slice(device.name.length + 1), templateContent].filter(Boolean).join(': ')
    const content = `[${device.name}] ${text}`
    return [{ type: 'warning', title: '警告', content, eventId: '', deviceName: device.name, data: {} }]
  }

  async function tellSince(since: number) {
    try {
      const { data } = await askUnbidden(() => listNotices({ type: SYSTEM, pageNo: 1, pageSize: 20 }))
      const missed = (data?.list ?? []).flatMap((notice) => alarmIn(notice, since))
      for (const alarm of missed.slice(0, MOST).reverse()) show(alarm)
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
