// `npm start` installs missing packages, builds the app if something has changed, and starts the backend, which also
// serves the app.
import { spawn } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { buildApp, installPackages, root, runScript } from './prepare.mjs'

await installPackages()
const { register } = await import('tsx/esm/api')
register()
const loadBackendModule = (path) => import(pathToFileURL(`${root}/backend/${path}.ts`).href)

// Loads the code of the backend and draws the pictures while the app is built. Pictures that are not ready by then are
// drawn in the background.
const picturesPromise = runScript('art/build.mjs')
const allPicturesDrawn = Promise.all([loadBackendModule('core/generated-files'), picturesPromise]).then(
  ([{ generateAllMissingFiles }]) => generateAllMissingFiles(),
)
await Promise.all([buildApp(picturesPromise), loadBackendModule('server')])
await loadBackendModule('main')
await allPicturesDrawn
// Compresses the app's files in the background. Until a file is compressed, the backend sends the original.
spawn(process.execPath, ['build/compress.mjs'], { cwd: root, stdio: 'inherit' }).unref()
