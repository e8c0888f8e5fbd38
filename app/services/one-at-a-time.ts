import { readonly, ref } from 'vue'

/**
 * A deed that runs once at a time: what is asked for meanwhile is not done, and answers undefined.
 *
 *     const { run: save, isRunning: isSaving } = oneAtATime(async (name: string) => { … })
 */
export function oneAtATime<Given extends unknown[], Result>(deed: (...given: Given) => Promise<Result>) {
  const isRunning = ref(false)

  async function run(...given: Given): Promise<Result | undefined> {
    if (isRunning.value) return
    isRunning.value = true
    try {
      return await deed(...given)
    } finally {
      isRunning.value = false
    }
  }

  return { run, isRunning: readonly(isRunning) }
}
