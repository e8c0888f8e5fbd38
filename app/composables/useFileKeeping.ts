import { ref } from 'vue'
import { keepFile } from '../shell/files'

/**
 * Chosen files on their way into a list. Each joins it as soon as the end of the app would no longer lose the file, and
 * `join` reads the list only then: the user may have changed it meanwhile.
 */
export function useFileKeeping() {
  /** Chosen, and in no list yet: they count where there is a limit. */
  const coming = ref(0)
  let arrival = Promise.resolve()

  /** They keep their order, but none waits for another to be put away. */
  async function put(files: Promise<string>[], join: (path: string) => void) {
    for (const file of files) {
      const path = await file
      join(path)
      coming.value--
    }
  }

  return {
    coming,
    keep(paths: string[], join: (path: string) => void): Promise<void> {
      coming.value += paths.length
      const files = paths.map(keepFile)
      return (arrival = arrival.then(() => put(files, join)))
    },
    /** Resolves when all have joined: nothing is sent without them. */
    arrive: () => arrival,
  }
}
