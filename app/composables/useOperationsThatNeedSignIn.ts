import { reactive } from 'vue'
import { requireLogin } from '../services/auth'
import { showToast } from '../shell/overlays'
import { usePage } from '../shell/page'
import { DOUBLE_TAP_MS } from '../shell/useAccidentalTapBlocker'

/**
 * Runs operations that need a signed-in user, such as likes, on pages that everybody can read. Otherwise opens the
 * sign-in page, which then returns to this page. An operation can't run twice at once, and the second tap of a double tap
 * is ignored.
 *
 * `getBlockReason` returns why no operation is possible at the moment, as a text for the user, or "".
 *
 *     const operations = useOperationsThatNeedSignIn()
 *     const like = () => operations.run('like', async () => { if (await sendOrShowError(…)) … })
 */
export function useOperationsThatNeedSignIn(getBlockReason = () => '') {
  const page = usePage()
  const runningNames = reactive(new Set<string>())
  /**
   * Start time of each operation. Needed to recognise a double tap if the operation has finished before the second tap.
   */
  const startTimes = new Map<string, number>()

  /** Returns whether the user can do something here. If not, shows the reason or opens the sign-in page. */
  function ensureOperationAllowed(): boolean {
    const blockReason = getBlockReason()
    if (blockReason) showToast({ title: blockReason })
    return !blockReason && requireLogin(page?.fullPath)
  }

  async function runOperation(operationName: string, operation: () => Promise<unknown>): Promise<void> {
    const now = performance.now()
    if (
      runningNames.has(operationName) ||
      now - (startTimes.get(operationName) ?? -DOUBLE_TAP_MS) < DOUBLE_TAP_MS ||
      !ensureOperationAllowed()
    )
      return
    startTimes.set(operationName, now)
    runningNames.add(operationName)
    try {
      await operation()
    } finally {
      runningNames.delete(operationName)
    }
  }

  return {
    ensureOperationAllowed,
    run: runOperation,
    isRunning: (operationName: string): boolean => runningNames.has(operationName),
  }
}
