/**
 * `npm run android`, `npm run ios`: builds the app and brings it, with everything that it needs, into a project for
 * Android Studio or Xcode beside this file. Run it again after every change: what is the same stays as it is.
 */
import { join } from 'node:path'
import { npm } from '../scripts/npm.mjs'
import { install, read, run, unlessDone } from '../scripts/prepare.mjs'

const here = import.meta.dirname
const [platform] = process.argv.slice(2)
const { env } = process
// The backend of this computer: README.md says how a phone gets there.
env.VITE_SERVICE_HOST ||= 'http://127.0.0.1:8080'
const { protocol, hostname } = new URL(env.VITE_SERVICE_HOST)
if (protocol !== 'https:' && hostname !== '127.0.0.1') {
  console.error('A package calls its service over https alone, except for the backend of this computer: 127.0.0.1.')
  process.exit(1)
}

await install()
await unlessDone(join(here, 'node_modules/.installed'), read(join(here, 'package-lock.json')), () =>
  npm('ci', `--prefix=${here}`, '--no-audit', '--no-fund', '--loglevel=error'),
)
await run('art/build.mjs', '--app')

const { tsImport } = await import('tsx/esm/api')
const { makeProject } = await tsImport('./project.ts', import.meta.url)
await makeProject(platform, { serviceHost: env.VITE_SERVICE_HOST, appleTeam: env.APPLE_TEAM ?? '' })
