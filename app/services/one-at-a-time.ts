import { readonly, ref } from 'vue'

/**
 * Wraps an async function so that it can't run twice at once, for example after a double tap. A call during a running
 * one does nothing and returns undefined.
 *
 *     const { run: save, isRunning: isSaving } = oneAtATime(async (name: string) => { … })
 */
export function oneAtATime<Args extends unknown[], Result>(action: (...args: Args) => Promise<Result>) {
  const isRunning = ref(false)

  async function runUnlessRunning(...args: Args): Promise<Result | undefined> {
    if (isRunning.value) return
    isRunning.value = true
    try {
      return await action(...args)
    } finally {
      isRunning.value = false
    }
  }

  return { run: runUnlessRunning, isRunning: readonly(isRunning) }
}
