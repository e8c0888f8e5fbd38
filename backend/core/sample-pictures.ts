import { type ChildProcess, fork } from 'node:child_process'
import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('../../', import.meta.url))
const folder = join(root, 'public/static')

let painter: ChildProcess | undefined
/** Who waits for a picture, by its name. */
const waiting = new Map<string, ((isDrawn: boolean) => void)[]>()

function settle(name: string, isDrawn: boolean) {
  for (const tell of waiting.get(name) ?? []) tell(isDrawn)
  waiting.delete(name)
}

function startPainter() {
  const started = fork(join(root, 'art/painter.ts'), {
    cwd: root,
    execArgv: ['--import', 'tsx'],
    env: { ...process.env, UV_THREADPOOL_SIZE: String(availableParallelism()) },
  })
  started.on('message', ({ name, isDrawn }: { name: string; isDrawn: boolean }) => settle(name, isDrawn))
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

/**
 * Where a sample picture lies, given its name such as "pet/cat.png"; undefined when there is none. It is drawn when it
 * is first asked for: to draw them all would take longer than to start the app.
 */
export async function samplePicture(name: string): Promise<string | undefined> {
  const path = join(folder, 'sample', name)
  if (!/^[\w/-]+\.\w+$/.test(name)) return undefined
  if (existsSync(path)) return path
  const file = `sample/${name}`
  const isDrawn = await new Promise<boolean>((resolve) => {
    const others = waiting.get(file)
    if (others) return others.push(resolve)
    waiting.set(file, [resolve])
    painter ??= startPainter()
    painter.send(file)
  })
  return isDrawn ? path : undefined
}
