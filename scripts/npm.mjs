import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs npm as the script that it is: Node.js does not start its command on Windows, except through a shell. */
function run(stdout, args) {
  const script = process.env.npm_execpath ?? ''
  const isKnown = /npm-cli\.c?js$/.test(script)
  return execFileSync(isKnown ? process.execPath : 'npm', isKnown ? [script, ...args] : args, {
    cwd: root,
    stdio: ['inherit', stdout, 'inherit'],
    encoding: 'utf8',
    shell: !isKnown && process.platform === 'win32',
  })
}

export const npm = (...args) => void run('inherit', args)

/** Each installation that is under way has a folder of this name beside `node_modules`. */
const UNDER_WAY = '.installing-'

/**
 * `npm ci` in two thirds of the time. The lock tells no addresses, so npm would ask for a list of all versions of each
 * package before it fetches one. The lock that tells them lies apart, with what is fetched: however this ends, npm never
 * takes it for the project's own. Where the registry has its packages at other places than most, npm asks after all.
 */
export function installAnew(...options) {
  const remove = (name) => rmSync(join(root, name), { recursive: true, force: true, maxRetries: 5 })
  // Interrupted ones leave theirs behind, and older versions a lock that npm reads in place of the true one.
  readdirSync(root)
    .filter((name) => name.startsWith(UNDER_WAY) || name === 'npm-shrinkwrap.json')
    .forEach(remove)

  const lock = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const registry = run('pipe', ['config', 'get', 'registry']).trim().replace(/\/?$/, '/')
  for (const [place, entry] of Object.entries(lock.packages)) {
    const name = entry.name ?? place.split('node_modules/').at(-1)
    if (place) entry.resolved ??= `${registry}${name}/-/${name.split('/').at(-1)}-${entry.version}.tgz`
  }
  const folder = mkdtempSync(join(root, UNDER_WAY))
  copyFileSync(join(root, 'package.json'), join(folder, 'package.json'))
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify(lock))
  try {
    npm('ci', `--prefix=${folder}`, ...options)
    remove('node_modules')
    renameSync(join(folder, 'node_modules'), join(root, 'node_modules'))
  } catch {
    npm('ci', ...options)
  } finally {
    remove(basename(folder))
  }
}
