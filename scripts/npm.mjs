import { execFileSync } from 'node:child_process'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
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

/** npm reads this file in place of the lock. */
const ADDRESSED = `${root}/npm-shrinkwrap.json`
const forgetAddresses = () => rmSync(ADDRESSED, { force: true })

/**
 * `npm ci` in two thirds of the time. The lock tells no addresses, so npm would ask for a list of all versions of each
 * package before it fetches one. Where the registry has its packages at other places than most, npm asks after all.
 */
export function installAnew(...options) {
  const lock = JSON.parse(readFileSync(`${root}/package-lock.json`, 'utf8'))
  const registry = run('pipe', ['config', 'get', 'registry']).trim().replace(/\/?$/, '/')
  for (const [place, entry] of Object.entries(lock.packages)) {
    const name = entry.name ?? place.split('node_modules/').at(-1)
    if (place) entry.resolved ??= `${registry}${name}/-/${name.split('/').at(-1)}-${entry.version}.tgz`
  }
  writeFileSync(ADDRESSED, JSON.stringify(lock))
  try {
    npm('ci', ...options)
  } catch {
    forgetAddresses()
    npm('ci', ...options)
  } finally {
    forgetAddresses()
  }
}
