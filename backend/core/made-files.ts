import { type ChildProcess, fork } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { availableParallelism, setPriority } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('../../', import.meta.url))
const folder = join(root, 'public/static')

let painter: ChildProcess | undefined
/** Who waits for a file, by its name. */
const waiting = new Map<string, ((isMade: boolean) => void)[]>()

function settle(name: string, isMade: boolean) {
  for (const tell of waiting.get(name) ?? []) tell(isMade)
  waiting.delete(name)
}

function startPainter() {
  const started = fork(join(root, 'art/painter.ts'), {
    cwd: root,
    execArgv: ['--import', 'tsx'],
    env: { ...process.env, UV_THREADPOOL_SIZE: String(availableParallelism()) },
  })
  // The app comes before its pictures. Said at once, since threads take the priority over when they start.
  if (started.pid) setPriority(started.pid, 19)
  started.on('message', ({ name, isMade }: { name: string; isMade: boolean }) => settle(name, isMade))
  started.on('exit', () => {
    if (painter !== started) return
    painter = undefined
    for (const name of waiting.keys()) settle(name, false)
  })
  // It ends with this process.
  started.unref()
  started.channel?.unref()
  return started
}

/** True once the file is there; without a name, once all pictures of the app are. */
const ask = (name = '') =>
  new Promise<boolean>((resolve) => {
    const others = waiting.get(name)
    if (others) return others.push(resolve)
    waiting.set(name, [resolve])
    painter ??= startPainter()
    painter.send(name)
  })

/**
 * Where a file below `/static/` lies, given its name such as "sample/pet/cat.png"; undefined when there is none. What is
 * not there yet is made when it is first asked for: to make it all would take longer than to start the app.
 */
export async function madeFile(name: string): Promise<string | undefined> {
  if (!/^[\w/-]+\.\w+$/.test(name)) return undefined
  const path = join(folder, name)
  return existsSync(path) || (await ask(name)) ? path : undefined
}

/**
 * Has all missing files made in the background, so that hardly anybody ever waits for one. Settles when only samples
 * are left to make.
 */
export async function makeAhead(): Promise<void> {
  const { madeFrom } = JSON.parse(readFileSync(join(root, 'art/.cache/files.json'), 'utf8'))
  if (!Object.keys(madeFrom).every((name) => existsSync(join(folder, name)))) await ask()
}
