import { onScopeDispose, watch } from 'vue'
import { onHide } from '../../../../shell/page'
import type { CardDevice } from '../../device-link/card-device'
import { showToast } from '../../../../shell/overlays'

const MINUTE = 60_000

interface Needs {
  /** The filter's card. */
  filter: CardDevice
  /** How long the protection after a feed lasts, in minutes; 0 for none. */
  feedProtectionTime: () => number
}

/**
 * Stops a filter while the animals eat, for feeders that do not see to it themselves. No card offers it yet.
 *
 * Only this page would start the filter again, so it does that no later than when it is left or the phone put away.
 */
export function useFilterRest({ filter, feedProtectionTime }: Needs) {
  let restart: (() => Promise<void>) | undefined
  let filterProtectionTimer: ReturnType<typeof setTimeout> | undefined

  async function endRest(): Promise<void> {
    clearTimeout(filterProtectionTimer)
    const start = restart
    restart = undefined
    await start?.().catch(() =>
      showToast({ title: '过滤器没有重新开启，请手动打开', type: 'error', simple: true, duration: 4000 }),
    )
  }

  function startFilterProtectionTimer(): void {
    clearTimeout(filterProtectionTimer)
    if (restart) filterProtectionTimer = setTimeout(endRest, feedProtectionTime() * MINUTE)
  }
  watch(feedProtectionTime, startFilterProtectionTimer)
  onHide(endRest)
  onScopeDispose(endRest)

  async function closePumpForFeeding(): Promise<void> {
    const minutes = feedProtectionTime()
    if (!minutes || !filter.value('filter_on')) return
    const { id } = filter
    const previousFilterGear = filter.value('filter_gear')
    const isClosed = await filter.operate(
      (it) => {
        restart = async () => {
          // Somebody was faster.
          if (filter.id === id && filter.value('filter_on')) return
          await it.set('filter_on', true)
          if (previousFilterGear) await it.set('filter_gear', previousFilterGear)
        }
        return it.set('filter_on', false)
      },
      {
        success: { title: `过滤器已关闭${minutes}分钟`, type: 'info', simple: true },
        unknown: startFilterProtectionTimer,
        failure(message) {
          restart = undefined
          return message || '关闭过滤器失败'
        },
      },
    )
    if (isClosed) startFilterProtectionTimer()
  }

  return { closePumpForFeeding, startFilterProtectionTimer }
}
