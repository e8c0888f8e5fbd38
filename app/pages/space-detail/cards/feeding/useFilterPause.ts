import { onScopeDispose, watch } from 'vue'
import { onHide } from '../../../../shell/page'
import type { CardDevice } from '../../device-link/card-device'
import { showToast } from '../../../../shell/overlays'

const MINUTE = 60_000

interface FilterPauseOptions {
  /** The device that the filter card controls. */
  filter: CardDevice
  /** Returns how many minutes the filter stays off after a feed. 0 means that it keeps running. */
  getFilterPauseMinutes: () => number
}

/**
 * Turns a filter off while the animals eat, for feeders that don't do this themselves. No card uses it yet.
 *
 * Only this page can turn the filter on again. So it does that at the latest when the user leaves the page or the app.
 */
export function useFilterPause({ filter, getFilterPauseMinutes }: FilterPauseOptions) {
  /** Sends the commands that turn the filter on again. Undefined unless this page has turned it off. */
  let sendRestart: (() => Promise<void>) | undefined
  let filterProtectionTimer: ReturnType<typeof setTimeout> | undefined

  async function restartFilter(): Promise<void> {
    clearTimeout(filterProtectionTimer)
    const sendCommands = sendRestart
    sendRestart = undefined
    await sendCommands?.().catch(() =>
      showToast({ title: '过滤器没有重新开启，请手动打开', type: 'error', simple: true, duration: 4000 }),
    )
  }

  /** Turns the filter on again after this number of minutes. */
  function startFilterProtectionTimer(minutesUntilRestart = getFilterPauseMinutes()): void {
    clearTimeout(filterProtectionTimer)
    if (sendRestart) filterProtectionTimer = setTimeout(restartFilter, minutesUntilRestart * MINUTE)
  }
  watch(getFilterPauseMinutes, startFilterProtectionTimer)
  onHide(restartFilter)
  onScopeDispose(restartFilter)

  /** Turns the filter off for a feed. */
  async function closePumpForFeeding(): Promise<void> {
    const minutes = getFilterPauseMinutes()
    if (!minutes || !filter.getValue('filter_on')) return
    const { id } = filter
    const previousFilterGear = filter.getValue('filter_gear')
    const isStopped = await filter.runOperation(
      (commands) => {
        sendRestart = async () => {
          // Somebody else has already turned the filter on.
          if (filter.id === id && filter.getValue('filter_on')) return
          await commands.setProperty('filter_on', true)
          if (previousFilterGear) await commands.setProperty('filter_gear', previousFilterGear)
        }
        return commands.setProperty('filter_on', false)
      },
      {
        successToast: { title: `过滤器已关闭${minutes}分钟`, type: 'info', simple: true },
        onReplyLost: () => startFilterProtectionTimer(),
        getErrorToast(errorMessage) {
          sendRestart = undefined
          return errorMessage || '关闭过滤器失败'
        },
      },
    )
    if (isStopped) startFilterProtectionTimer()
  }

  return { closePumpForFeeding, startFilterProtectionTimer }
}
