import type { Backend } from './routes'

/**
 * Runs `work` every `intervalMs` milliseconds until the backend closes. If `work` fails, the error is logged and the
 * next run still takes place.
 */
export function runPeriodically(intervalMs: number, { api }: Pick<Backend, 'api'>, work: () => unknown) {
  const timer = setInterval(async () => {
    try {
      await work()
    } catch (error) {
      console.error('Failed in the background:', error)
    }
  }, intervalMs).unref()
  api.addHook('onClose', async () => clearInterval(timer))
}
