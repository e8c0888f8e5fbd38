import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { listAppFiles } from '../build/offline.mjs'
import { installAnew, npm } from './npm.mjs'

export const root = fileURLToPath(new URL('..', import.meta.url))

export const read = (path) => (existsSync(path) ? readFileSync(path, 'utf8') : '')
const digest = (parts) => createHash('sha256').update(parts.join('\n')).digest('hex')

/** Does the work unless it was done before for the same sources. */
export async function unlessDone(stampFile, stamp, work) {
  if (read(stampFile) === stamp) return
  // Work that is interrupted counts as never done.
  rmSync(stampFile, { force: true })
  await work()
  writeFileSync(stampFile, stamp)
}

/** Runs a command of this project; ends everything when it fails. */
export async function run(command, ...args) {
  // A test runner says "test" here, which would build another app than the one that ships.
  const env = { ...process.env, NODE_ENV: 'production', UV_THREADPOOL_SIZE: availableParallelism() }
  const tool = spawn(process.execPath, [join(root, command), ...args], { cwd: root, stdio: 'inherit', env })
  const [status] = await once(tool, 'exit')
  if (status !== 0) process.exit(status ?? 1)
}

/** Installs what the app needs, for developers and tests also their tools. Tools that are there stay. */
export function install({ tools = false } = {}) {
  const lock = read(join(root, 'package-lock.json'))
  const stamp = join(root, 'node_modules/.installed')
  const isFirst = !existsSync(stamp)
  const which = tools || existsSync(join(root, 'node_modules/vitest')) ? '--include=dev' : '--omit=dev'
  return unlessDone(stamp, digest([lock, process.version, which]), () => {
    console.log('Installing packages …')
    const options = [which, '--no-audit', '--no-fund', '--loglevel=error']
    if (isFirst) installAnew(...options)
    else npm('install', ...options)
  })
}

/** What `art/` makes, some of it long after the build. */
const made = [join('public/static/'), join('art/.cache/')]

/** All that the build depends on: each file by name, size and time, and the settings given as environment variables. */
function sources() {
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const folders = ['app', 'art', 'build', 'public'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
  )
  const files = [...folders, 'index.html', 'package-lock.json', 'vite.config.ts']
    .map((name) => [name, statSync(join(root, name))])
    .filter(
      ([name, stat]) => stat.isFile() && !name.endsWith('.test.ts') && !made.some((folder) => name.startsWith(folder)),
    )
    .map(([name, { size, mtimeMs }]) => `${name} ${size} ${mtimeMs}`)
  return [...settings.map(String), ...files]
}

/** Builds the app unless nothing has changed, while `art/build.mjs` sees to the pictures. */
export async function build(pictures) {
  await unlessDone(join(root, 'dist/.built'), digest(sources()), async () => {
    console.log('Building the app …')
    await Promise.all([pictures, run('node_modules/vite/bin/vite.js', 'build', '--logLevel=warn')])
    listAppFiles(root)
  })
  await pictures
}

/** Builds the app with all that `npm start` leaves for later: every picture, and compressed copies. */
export async function buildAll() {
  await build(run('art/build.mjs', '--all'))
  await run('build/compress.mjs')
}

/** Builds the app as packages for phones hold it, unless nothing has changed. The pictures must be drawn already. */
export const buildForPhones = (folder) =>
  unlessDone(join(root, folder, '.built'), digest(sources()), () => {
    console.log('Building the app for phones …')
    const target = [`--outDir=${folder}`, '--emptyOutDir']
    return run('node_modules/vite/bin/vite.js', 'build', '--mode=native', '--logLevel=warn', ...target)
  })
