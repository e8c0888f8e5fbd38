// npm start: installs what is missing, builds what has changed, serves everything on one port.
import { build, install, root } from './prepare.mjs'
import { pathToFileURL } from 'node:url'

install()
build()
const { register } = await import('tsx/esm/api')
register()
await import(pathToFileURL(`${root}/backend/main.ts`).href)
