import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'
import type { Plugin } from 'vite'
import { forBrowsers } from './for-phones.ts'

/** Larger files, such as covers and the whole icon set, are kept when they are first needed. */
const SMALL_PICTURE = 50 * 1024
const SMALL_PART = 300 * 1024

/** The backend's, some of them not drawn yet. The phone keeps those that it has shown. */
const SAMPLES = join('public/static/sample/')

/** Files that ship as they are, by their address. */
const packaged = (): Map<string, Buffer> =>
  new Map(
    readdirSync('public', { recursive: true, withFileTypes: true })
      .filter((file) => file.isFile())
      .map(({ parentPath, name }) => join(parentPath, name))
      .filter((path) => !path.startsWith(SAMPLES))
      .map((path) => [path.slice('public'.length).replaceAll(sep, '/'), readFileSync(path)]),
  )

/** Tells the service worker which files make up the app. */
export const offline = (): Plugin => ({
  name: 'offline',
  apply: forBrowsers,
  enforce: 'post',
  generateBundle(_, bundle) {
    const worker = bundle['sw.js']
    if (worker?.type !== 'chunk') return
    const textOf = (file: (typeof bundle)[string]) => (file.type === 'chunk' ? file.code : String(file.source))
    // Pages that run without the app: the app does without them, too.
    const besides = Object.values(bundle).filter(({ fileName }) => fileName.startsWith('static/'))
    const parts = Object.values(bundle)
      .filter((file) => !besides.includes(file))
      .filter((file) => /\.(js|css)$/.test(file.fileName) && file !== worker && textOf(file).length <= SMALL_PART)
      .map(({ fileName }) => fileName)
    const others = packaged()
    // The app's own pictures, wherever a page shows one: an address in its code may lack the name, but not the folder.
    const code = parts.map((name) => textOf(bundle[name]!)).join()
    const pictures = [...others]
      .filter(([name, { length }]) => /\.(png|jpg|svg)$/.test(name) && length <= SMALL_PICTURE)
      .map(([name]) => name)
      .filter((name) => code.includes(name) || code.includes(`${dirname(name)}/\${`))
    const files = ['/', '/manifest.webmanifest', ...parts.map((file) => `/${file}`), ...pictures]
    const hash = createHash('sha256').update(JSON.stringify([files, bundle['index.html']]))
    for (const content of [...others.values(), ...besides.map(textOf)]) hash.update(content)
    const version = hash.digest('hex').slice(0, 12)
    worker.code = `const APP_FILES = ${JSON.stringify(files)}, APP_VERSION = '${version}';\n${worker.code}`
  },
})
