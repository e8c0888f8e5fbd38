import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { addFileListToServiceWorker } from '../build/add-file-list.mjs'
import { installAllPackages, npm } from './npm.mjs'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Returns the text of a file, or an empty text if it doesn't exist. */
export const readOptionalFile = (path) => (existsSync(path) ? readFileSync(path, 'utf8') : '')
const hashTexts = (texts) => createHash('sha256').update(texts.join('\n')).digest('hex')

/**
 * Calls `work` only if its input has changed since the last time. `input` is a text or hash that identifies the input.
 * When the work is done, `input` is saved in the file `savedInputFile`.
 */
export async function runIfInputChanged(savedInputFile, input, work) {
  if (readOptionalFile(savedInputFile) === input) return
  // Deletes the saved input first, so that interrupted work is repeated the next time.
  rmSync(savedInputFile, { force: true })
  await work()
  writeFileSync(savedInputFile, input)
}

/** Runs a script with Node.js. The path is relative to the project. If the script fails, this process exits too. */
export async function runScript(scriptPath, ...args) {
  // Vitest sets NODE_ENV to "test". Without this line, its tests would not build the same app as `npm start`.
  const env = { ...process.env, NODE_ENV: 'production', UV_THREADPOOL_SIZE: availableParallelism() }
  const childProcess = spawn(process.execPath, [join(root, scriptPath), ...args], { cwd: root, stdio: 'inherit', env })
  const [status] = await once(childProcess, 'exit')
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * Installs the npm packages that the app needs. With `includeDevPackages` it also installs those for development and
 * tests. Without this option they are kept if they are already installed.
 */
export function installPackages({ includeDevPackages = false } = {}) {
  const lock = readOptionalFile(join(root, 'package-lock.json'))
  const savedInputFile = join(root, 'node_modules/.installed')
  const isFirstInstallation = !existsSync(savedInputFile)
  const packageGroups =
    includeDevPackages || existsSync(join(root, 'node_modules/vitest')) ? '--include=dev' : '--omit=dev'
  return runIfInputChanged(savedInputFile, hashTexts([lock, process.version, packageGroups]), () => {
    console.log('Installing packages …')
    const options = [packageGroups, '--no-audit', '--no-fund', '--loglevel=error']
    if (isFirstInstallation) installAllPackages(...options)
    else npm('install', ...options)
  })
}

/**
 * Folders with files that `art/` generates. They don't count as input of the build, because some of them are created
 * after it.
 */
const GENERATED_FOLDERS = [join('public/static/'), join('art/.cache/')]

/**
 * Lists everything that the build depends on: all source files with their size and modification time, and the
 * environment variables that begin with `VITE_`.
 */
function listBuildInput() {
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const folders = ['app', 'art', 'build', 'public'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
  )
  const files = [...folders, 'index.html', 'package-lock.json', 'vite.config.ts']
    .map((name) => [name, statSync(join(root, name))])
    .filter(
      ([name, stat]) =>
        stat.isFile() && !name.endsWith('.test.ts') && !GENERATED_FOLDERS.some((folder) => name.startsWith(folder)),
    )
    .map(([name, { size, mtimeMs }]) => `${name} ${size} ${mtimeMs}`)
  return [...settings.map(String), ...files]
}

/**
 * Builds the app, unless nothing has changed since the last build. Meanwhile `art/build.mjs` draws the pictures:
 * `picturesPromise` resolves when they are ready.
 */
export async function buildApp(picturesPromise) {
  await runIfInputChanged(join(root, 'dist/.built'), hashTexts(listBuildInput()), async () => {
    console.log('Building the app …')
    await Promise.all([picturesPromise, runScript('node_modules/vite/bin/vite.js', 'build', '--logLevel=warn')])
    addFileListToServiceWorker(root)
  })
  await picturesPromise
}

/**
 * Builds the app with all pictures and compressed copies of its files. `npm start` creates these only after the start.
 */
export async function buildAppWithAllPictures() {
  await buildApp(runScript('art/build.mjs', '--all'))
  await runScript('build/compress.mjs')
}

/**
 * Builds the app for the Android and iOS packages, unless nothing has changed since the last build. The pictures must
 * exist already.
 */
export async function buildPackagedApp(outputFolder) {
  await runIfInputChanged(join(root, outputFolder, '.built'), hashTexts(listBuildInput()), async () => {
    console.log('Building the app for Android and iOS …')
    const outputOptions = [`--outDir=${outputFolder}`, '--emptyOutDir']
    await runScript('node_modules/vite/bin/vite.js', 'build', '--mode=native', '--logLevel=warn', ...outputOptions)
  })
}
