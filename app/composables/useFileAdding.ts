import { ref } from 'vue'
import { saveChosenFile } from '../shell/files'

/**
 * Adds chosen files to a list, such as the photos of a post. Each file is first saved on the phone, so that it is not
 * lost when the app is closed. Then `addToList` is called with its path. The user may have changed the list in the
 * meantime, so `addToList` must not use an old copy of it.
 */
export function useFileAdding() {
  /** Number of files that are chosen but not in the list yet. Include it when you check how many files are allowed. */
  const pendingCount = ref(0)
  let lastAddition = Promise.resolve()

  /** Adds the files to the list in the order in which the user has chosen them, even if a later one is saved first. */
  async function addFilesInOrder(savedPaths: Promise<string>[], addToList: (path: string) => void) {
    for (const savedPath of savedPaths) {
      const path = await savedPath
      addToList(path)
      pendingCount.value--
    }
  }

  return {
    pendingCount,
    addFiles(paths: string[], addToList: (path: string) => void): Promise<void> {
      pendingCount.value += paths.length
      const savedPaths = paths.map(saveChosenFile)
      return (lastAddition = lastAddition.then(() => addFilesInOrder(savedPaths, addToList)))
    },
    /** Resolves when all chosen files are in the list. Wait for this before sending the list. */
    waitForFiles: () => lastAddition,
  }
}
