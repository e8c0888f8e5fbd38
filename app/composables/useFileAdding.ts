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

  /** Adds files in their order. They are saved at the same time. */
  async function addSavedFiles(savedFiles: Promise<string>[], addToList: (path: string) => void) {
    for (const savedFile of savedFiles) {
      const path = await savedFile
      addToList(path)
      pendingCount.value--
    }
  }

  return {
    pendingCount,
    addFiles(paths: string[], addToList: (path: string) => void): Promise<void> {
      pendingCount.value += paths.length
      const savedFiles = paths.map(saveChosenFile)
      return (lastAddition = lastAddition.then(() => addSavedFiles(savedFiles, addToList)))
    },
    /** Resolves when all chosen files are in the list. Wait for this before sending the list. */
    waitForFiles: () => lastAddition,
  }
}
