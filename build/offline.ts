import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, sep } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'
import type { Plugin } from 'vite'

/** Larger pictures, and parts such as the whole icon set, are kept when they are first needed. */
const SMALL_PICTURE = 12 * 1024
const SMALL_PART = 300 * 1024
const COMPRESSIBLE = /\.(js|css|html|json|svg|webmanifest)$/

/** Files that ship as they are, by their address. */
const packaged = (): Map<string, Buffer> =>
  new Map(
    readdirSync('public', { recursive: true, withFileTypes: true })
      .filter((file) => file.isFile())
      .map(({ parentPath, name }) => join(parentPath, name))
      .map((path) => [path.slice('public'.length).replaceAll(sep, '/'), readFileSync(path)]),
  )

/** Tells the service worker which files make up the app, and lays a compressed copy beside each. */
export const offline = (): Plugin => ({
  name: 'offline',
  apply: 'build',
  enforce: 'post',
  generateBundle(_, bundle) {
    const worker = bundle['sw.js']
    if (worker?.type !== 'chunk') return
    const parts = Object.values(bundle)
      .filter((file) => (file.type === 'chunk' ? file.code : file.source).length <= SMALL_PART)
      .map(({ fileName }) => fileName)
      .filter((name) => /\.(js|css)$/.test(name) && name !== 'sw.js')
    const others = packaged()
    const pictures = [...others]
      .filter(([name, { length }]) => /^\/static\/(?!sample).*\.(png|jpg|svg)$/.test(name) && length <= SMALL_PICTURE)
      .map(([name]) => name)
    const files = ['/', '/manifest.webmanifest', ...parts.map((file) => `/${file}`), ...pictures]
    const hash = createHash('sha256').update(JSON.stringify([files, bundle['index.html']]))
    for (const content of others.values()) hash.update(content)
    const version = hash.digest('hex').slice(0, 12)
    worker.code = `const APP_FILES = ${JSON.stringify(files)}, APP_VERSION = '${version}';\n${worker.code}`
  },
  writeBundle({ dir }, bundle) {
    const params = { [constants.BROTLI_PARAM_QUALITY]: 11 }
    for (const name of Object.keys(bundle).filter((file) => COMPRESSIBLE.test(file))) {
      const file = join(dir!, name)
      writeFileSync(`${file}.br`, brotliCompressSync(readFileSync(file), { params }))
    }
  },
})
