/**
 * Creates missing pictures and other files for the backend. The backend starts this program as a separate process,
 * because reading 100 MB of emoji would block its own requests. Each message is the name of a file to create. An empty
 * message means all missing files: first those of the app, then those of the sample content. The process ends after 30
 * seconds without work.
 */
import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { files, generateFile, getOutputPath } from './files'

const IDLE_MS = 30_000

let runningTasks = 0
let exitTimer: NodeJS.Timeout | undefined

/** Runs a task and makes sure that the process doesn't exit in the meantime. */
async function runTask(task: () => Promise<unknown>) {
  clearTimeout(exitTimer)
  runningTasks++
  await task()
  if (--runningTasks === 0) exitTimer = setTimeout(() => process.exit(), IDLE_MS)
}

/** Creates the files that don't exist yet, `concurrency` at a time. */
async function generateMissingFiles(names: string[], concurrency: number) {
  const remainingNames = names.values()
  async function generateRemainingFiles() {
    for (const name of remainingNames)
      if (!existsSync(getOutputPath(name))) await generateFile(name).catch(console.error)
  }
  await Promise.all(Array.from({ length: concurrency }, generateRemainingFiles))
}

const isSampleFile = (name: string) => name.startsWith('sample/')
const fileNames = Object.keys(files)

/** Creates all missing files. Tells the backend as soon as those of the app are complete. */
async function generateAllMissingFiles() {
  await generateMissingFiles(
    fileNames.filter((name) => !isSampleFile(name)),
    availableParallelism(),
  )
  process.send!({ name: '', isMade: true })
  // Sample files are created one by one, because they aren't urgent and shouldn't slow down the computer.
  await generateMissingFiles(fileNames.filter(isSampleFile), 1)
}

/** Creates one file and tells the backend whether that succeeded. */
async function generateRequestedFile(name: string) {
  const isMade = Object.hasOwn(files, name) && (await generateFile(name).then(() => true, console.error))
  process.send!({ name, isMade: !!isMade })
}

process.on('message', (name: string) => runTask(() => (name ? generateRequestedFile(name) : generateAllMissingFiles())))
process.on('disconnect', () => process.exit())
