// npm start: installs what is missing, builds what has changed, serves everything on one port.
import { spawn } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { build, install, root, run } from './prepare.mjs'

await install()
const { register } = await import('tsx/esm/api')
register()
const load = (module) => import(pathToFileURL(`${root}/backend/${module}.ts`).href)

// The backend's code is loaded while the app is built. Most pictures are drawn by then, the others soon after.
const pictures = run('art/build.mjs')
const drawn = Promise.all([load('core/made-files'), pictures]).then(([{ makeAhead }]) => makeAhead())
await Promise.all([build(pictures), load('server')])
await load('main')
await drawn
// It may fail: then texts go out as they are.
spawn(process.execPath, ['build/compress.mjs'], { cwd: root, stdio: 'inherit' }).unref()
