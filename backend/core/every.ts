import type { Backend } from './area'

/** Does something again and again until the backend ends. What goes wrong once ends neither the backend nor the rounds. */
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
