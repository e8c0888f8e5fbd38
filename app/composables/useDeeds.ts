import { reactive } from 'vue'
import { requireLogin } from '../services/auth'
import { showToast } from '../shell/overlays'
import { usePage } from '../shell/page'
import { DOUBLE_TAP } from '../shell/useSecondTaps'

/**
 * What a user does to something on a page that guests may read, too: a guest signs in first and comes back. Of deeds
 * with the same name there is one at a time; a tap meanwhile, or the second of a double tap, counts for nothing.
 *
 *     const { isRunning, run } = useDeeds()
 *     const like = () => run('like', async () => { if (await attempt(…)) … })
 */
export function useDeeds(
  /** Why nothing can be done here at the moment, in words for the user; "" when it can. */
  obstacle = () => '',
) {
  const page = usePage()
  const running = reactive(new Set<string>())
  /** The first tap of two may have worked before the second comes. */
  const begunAt = new Map<string, number>()

  function mayAct(): boolean {
    const reason = obstacle()
    if (reason) showToast({ title: reason })
    return !reason && requireLogin(page?.fullPath)
  }

  async function run(name: string, deed: () => Promise<unknown>): Promise<void> {
    const now = performance.now()
    if (running.has(name) || now - (begunAt.get(name) ?? -DOUBLE_TAP) < DOUBLE_TAP || !mayAct()) return
    begunAt.set(name, now)
    running.add(name)
    try {
      await deed()
    } finally {
      running.delete(name)
    }
  }

  return { mayAct, run, isRunning: (name: string): boolean => running.has(name) }
}
