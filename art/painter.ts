/**
 * Makes pictures and other files for the backend, by name, as it asks for them, and all that are missing when it names none:
 * those of the app first, then the samples. In a process of its own: while it reads a hundred megabytes of figures the backend
 * would answer nobody. It ends when there has been nothing to do for a while.
 */
import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { files, lay, pathOf } from './files'

const REST = 30_000

let underWay = 0
let leaving: NodeJS.Timeout | undefined

async function work(task: () => Promise<unknown>) {
  clearTimeout(leaving)
  underWay++
  await task()
  if (--underWay === 0) leaving = setTimeout(() => process.exit(), REST)
}

/** Several at a time; each takes the next name that has no file yet. */
async function makeMissing(names: string[], side: number) {
  const rest = names.values()
  async function goOn() {
    for (const name of rest) if (!existsSync(pathOf(name))) await lay(name).catch(console.error)
  }
  await Promise.all(Array.from({ length: side }, goOn))
}

const isSample = (name: string) => name.startsWith('sample/')
const names = Object.keys(files)

async function makeAll() {
  await makeMissing(
    names.filter((name) => !isSample(name)),
    availableParallelism(),
  )
  process.send!({ name: '', isMade: true })
  // Nobody waits for these: whoever works on this machine should hardly notice.
  await makeMissing(names.filter(isSample), 1)
}

async function answer(name: string) {
  const isMade = Object.hasOwn(files, name) && (await lay(name).then(() => true, console.error))
  process.send!({ name, isMade: !!isMade })
}

process.on('message', (name: string) => work(() => (name ? answer(name) : makeAll())))
process.on('disconnect', () => process.exit())
