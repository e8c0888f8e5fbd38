import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Larger ones, such as the whole icon set, are kept when they are first needed. */
const SMALL_PART = 300 * 1024

/** Tells the service worker in `dist/` which files make up the app. */
export function listAppFiles(root) {
  const read = (name) => readFileSync(join(root, name), 'utf8')
  const parts = readdirSync(join(root, 'dist/assets'))
    .filter((name) => /\.(js|css)$/.test(name))
    .map((name) => ({ address: `/assets/${name}`, code: read(`dist/assets/${name}`) }))
    .filter(({ code }) => code.length <= SMALL_PART)
  // What `art/build.mjs` knows of the pictures, many of them not drawn yet.
  const { madeFrom, heavy } = JSON.parse(read('art/.cache/files.json'))
  // Code may put an address together, but then it names the folder.
  const namedIn = (code) => (address) => code.includes(address.slice(1)) || code.includes(`${dirname(address)}/\${`)
  // The app's own, wherever a page shows one. The phone keeps the backend's samples once it has shown them.
  const pictures = Object.keys(madeFrom)
    .filter((name) => /\.(png|jpg|svg)$/.test(name) && !name.startsWith('sample/') && !heavy.includes(name))
    .map((name) => `/static/${name}`)
    .filter(namedIn(parts.map(({ code }) => code).join()))

  const page = read('dist/index.html')
  const start = parts.filter(({ address }) => page.includes(address)).map(({ code }) => code)
  const isNeededFirst = namedIn([page, ...start].join())
  const files = ['/manifest.webmanifest', ...parts.map(({ address }) => address), ...pictures]
  files.sort((one, other) => isNeededFirst(other) - isNeededFirst(one))
  const hash = createHash('sha256').update(JSON.stringify([files, madeFrom]))
  for (const name of ['dist/index.html', 'public/manifest.webmanifest']) hash.update(read(name))
  // Pages that run without the app keep their address, too.
  for (const name of readdirSync(join(root, 'dist/static'))) hash.update(read(`dist/static/${name}`))
  const version = hash.digest('hex').slice(0, 12)
  const worker = `const APP_FILES = ${JSON.stringify(files)}, APP_VERSION = '${version}';\n${read('dist/sw.js')}`
  writeFileSync(join(root, 'dist/sw.js'), worker)
}
