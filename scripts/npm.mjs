import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

/** Runs npm as the script that it is: Node.js does not start its command on Windows, except through a shell. */
export function npm(...args) {
  const script = process.env.npm_execpath ?? ''
  const isKnown = /npm-cli\.c?js$/.test(script)
  execFileSync(isKnown ? process.execPath : 'npm', isKnown ? [script, ...args] : args, {
    cwd: fileURLToPath(new URL('..', import.meta.url)),
    stdio: 'inherit',
    shell: !isKnown && process.platform === 'win32',
  })
}
