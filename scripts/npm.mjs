import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))

/**
 * Runs npm and returns its output if `outputMode` is "pipe". If possible, it runs npm's script with Node.js, because on
 * Windows the command `npm` only works in a shell.
 */
function runNpm(outputMode, args) {
  const npmScript = process.env.npm_execpath ?? ''
  const hasNpmScript = /npm-cli\.c?js$/.test(npmScript)
  return execFileSync(hasNpmScript ? process.execPath : 'npm', hasNpmScript ? [npmScript, ...args] : args, {
    cwd: root,
    stdio: ['inherit', outputMode, 'inherit'],
    encoding: 'utf8',
    shell: !hasNpmScript && process.platform === 'win32',
  })
}

/** Runs npm with the given arguments and shows its output. Throws if it fails. */
export const npm = (...args) => void runNpm('inherit', args)

/** Prefix for the name of the temporary folder in which packages are installed. */
const TEMPORARY_FOLDER_PREFIX = '.installing-'

/**
 * Installs all packages like `npm ci`, but in two thirds of the time. The project's package-lock.json has no download
 * URLs, so npm would first request a list of all versions of each package. This function adds the URLs to a copy of
 * that file. It installs in a temporary folder, so that the copy can never replace the original, even if the
 * installation is interrupted. If the registry uses other URLs, the installation fails and a normal `npm ci` follows.
 */
export function installAllPackages(...options) {
  const deleteFileOrFolder = (name) => rmSync(join(root, name), { recursive: true, force: true, maxRetries: 5 })
  // Removes what interrupted installations have left: their temporary folders and, from older versions of this script,
  // a file that npm would read instead of package-lock.json.
  readdirSync(root)
    .filter((name) => name.startsWith(TEMPORARY_FOLDER_PREFIX) || name === 'npm-shrinkwrap.json')
    .forEach(deleteFileOrFolder)

  const lock = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const registry = runNpm('pipe', ['config', 'get', 'registry']).trim().replace(/\/?$/, '/')
  for (const [path, entry] of Object.entries(lock.packages)) {
    const name = entry.name ?? path.split('node_modules/').at(-1)
    if (path) entry.resolved ??= `${registry}${name}/-/${name.split('/').at(-1)}-${entry.version}.tgz`
  }
  const folder = mkdtempSync(join(root, TEMPORARY_FOLDER_PREFIX))
  copyFileSync(join(root, 'package.json'), join(folder, 'package.json'))
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify(lock))
  try {
    npm('ci', `--prefix=${folder}`, ...options)
    deleteFileOrFolder('node_modules')
    renameSync(join(folder, 'node_modules'), join(root, 'node_modules'))
  } catch {
    npm('ci', ...options)
  } finally {
    deleteFileOrFolder(basename(folder))
  }
}
