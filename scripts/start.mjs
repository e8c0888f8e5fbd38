// `npm start` installs missing packages, builds the app if something has changed, and starts the backend, which also
// serves the app.
import { spawn } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { buildApp, installPackages, root, runScript } from './prepare.mjs'

await installPackages()
const { register } = await import('tsx/esm/api')
register()
const loadBackendModule = (module) => import(pathToFileURL(`${root}/backend/${module}.ts`).href)

// Loads the code of the backend and draws the pictures while the app is built. Pictures that are not ready by then are
// drawn in the background.
const pictures = runScript('art/build.mjs')
const allPicturesDrawn = Promise.all([loadBackendModule('core/generated-files'), pictures]).then(([{ makeAhead }]) =>
  makeAhead(),
)
await Promise.all([buildApp(pictures), loadBackendModule('server')])
await loadBackendModule('main')
await allPicturesDrawn
// Nothing waits for the compressed files. Without them, the backend sends the original files.
spawn(process.execPath, ['build/compress.mjs'], { cwd: root, stdio: 'inherit' }).unref()
