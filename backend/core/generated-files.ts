import { type ChildProcess, fork } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { availableParallelism, setPriority } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('../../', import.meta.url))
const generatedFolder = join(root, 'public/static')

/** The process that draws the pictures. */
let painter: ChildProcess | undefined
/** Callbacks that wait for a file, by its name. */
const callbacksByName = new Map<string, ((isGenerated: boolean) => void)[]>()

/** Calls the callbacks that wait for a file, with true if the file now exists. */
function resolveFileRequests(fileName: string, isGenerated: boolean) {
  for (const resolve of callbacksByName.get(fileName) ?? []) resolve(isGenerated)
  callbacksByName.delete(fileName)
}

function startPainterProcess() {
  const newPainter = fork(join(root, 'art/painter.ts'), {
    cwd: root,
    execArgv: ['--import', 'tsx'],
    env: { ...process.env, UV_THREADPOOL_SIZE: String(availableParallelism()) },
  })
  // The lowest priority, so that the app itself stays fast. Must be set immediately, because threads inherit the
  // priority when they start.
  if (newPainter.pid) setPriority(newPainter.pid, 19)
  newPainter.on('message', ({ name, isMade }: { name: string; isMade: boolean }) => resolveFileRequests(name, isMade))
  newPainter.on('exit', () => {
    if (painter !== newPainter) return
    painter = undefined
    for (const name of callbacksByName.keys()) resolveFileRequests(name, false)
  })
  // Lets this process exit while the painter is still running. The painter then exits too.
  newPainter.unref()
  newPainter.channel?.unref()
  return newPainter
}

/**
 * Asks the painter for a file and resolves to true when it exists. Without a name it asks for all pictures of the app.
 */
const requestFileFromPainter = (name = '') =>
  new Promise<boolean>((resolve) => {
    const callbacks = callbacksByName.get(name)
    if (callbacks) return callbacks.push(resolve)
    callbacksByName.set(name, [resolve])
    painter ??= startPainterProcess()
    painter.send(name)
  })

/**
 * Returns the path of a file below `/static/`, such as "sample/pet/cat.png", or undefined if there is no such file. A
 * missing picture is generated at its first request, because it would take too long to generate all of them before the
 * start.
 */
export async function findOrGenerateFile(name: string): Promise<string | undefined> {
  if (!/^[\w/-]+\.\w+$/.test(name)) return undefined
  const path = join(generatedFolder, name)
  return existsSync(path) || (await requestFileFromPainter(name)) ? path : undefined
}

/**
 * Generates all missing files in the background, so that users rarely wait for one. Resolves as soon as the files of
 * the app exist. Those of the sample content follow later.
 */
export async function generateAllMissingFiles(): Promise<void> {
  const { madeFrom } = JSON.parse(readFileSync(join(root, 'art/.cache/files.json'), 'utf8'))
  if (!Object.keys(madeFrom).every((name) => existsSync(join(generatedFolder, name)))) await requestFileFromPainter()
}
