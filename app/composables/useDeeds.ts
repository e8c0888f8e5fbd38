import { reactive } from 'vue'
import { requireLogin } from '../services/auth'
import { showToast } from '../shell/overlays'
import { usePage } from '../shell/page'

/**
 * What a user does to something on a page that guests may read, too: a guest signs in first and comes back. Of deeds
 * with the same name there is one at a time; a tap meanwhile counts for nothing.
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

  function mayAct(): boolean {
    const reason = obstacle()
    if (reason) showToast({ title: reason })
    return !reason && requireLogin(page?.fullPath)
  }

  async function run(name: string, deed: () => Promise<unknown>): Promise<void> {
    if (running.has(name) || !mayAct()) return
    running.add(name)
    try {
      await deed()
    } finally {
      running.delete(name)
    }
  }

  return { mayAct, run, isRunning: (name: string): boolean => running.has(name) }
}
