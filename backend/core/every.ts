import type { Backend } from './area'

/** Does something at intervals until the backend ends. An error ends neither the backend nor the later rounds. */
export function every(pause: number, { api }: Pick<Backend, 'api'>, deed: () => unknown) {
  const timer = setInterval(async () => {
    try {
      await deed()
    } catch (error) {
      console.error('Failed in the background:', error)
    }
  }, pause).unref()
  api.addHook('onClose', async () => clearInterval(timer))
}
