/**
 * `npm run android` and `npm run ios` build the app and create a project for Android Studio or Xcode in
 * `native/android` or `native/ios`. Run them again after each change of the app. Files that haven't changed are not
 * written again.
 */
import { join } from 'node:path'
import { npm } from '../scripts/npm.mjs'
import { installPackages, readOptionalFile, runScript, runIfInputChanged } from '../scripts/prepare.mjs'

const nativeFolder = import.meta.dirname
const [platform] = process.argv.slice(2)
const { env } = process
// The default is the backend on this computer. README.md explains how a phone can reach it.
env.VITE_SERVICE_HOST ||= 'http://127.0.0.1:8080'
const { protocol, hostname } = new URL(env.VITE_SERVICE_HOST)
if (protocol !== 'https:' && hostname !== '127.0.0.1') {
  console.error(
    'VITE_SERVICE_HOST must begin with https://. Only the backend on this computer may use http: http://127.0.0.1:8080',
  )
  process.exit(1)
}

await installPackages()
await runIfInputChanged(
  join(nativeFolder, 'node_modules/.installed'),
  readOptionalFile(join(nativeFolder, 'package-lock.json')),
  () => npm('ci', `--prefix=${nativeFolder}`, '--no-audit', '--no-fund', '--loglevel=error'),
)
await runScript('art/build.mjs', '--app')

const { tsImport } = await import('tsx/esm/api')
const { createOrUpdateProject } = await tsImport('./project.ts', import.meta.url)
await createOrUpdateProject(platform, { serviceHost: env.VITE_SERVICE_HOST, appleTeam: env.APPLE_TEAM ?? '' })
