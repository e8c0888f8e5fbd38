import { createHash } from 'node:crypto'
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'
import type { Plugin } from 'vite'

/** Larger pictures are kept when they are first seen. */
const SMALL_PICTURE = 12 * 1024
const COMPRESSIBLE = /\.(js|css|html|json|svg|webmanifest)$/

function smallPictures(folder: string): string[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(png|jpg|svg)$/.test(file) && !file.startsWith('sample'))
    .filter((file) => statSync(join(folder, file)).size <= SMALL_PICTURE)
    .map((file) => `/static/${file}`)
}

/** Tells the service worker which files make up the app, and lays a compressed copy beside each. */
export const offline = (): Plugin => ({
  name: 'offline',
  apply: 'build',
  enforce: 'post',
  generateBundle(_, bundle) {
    const worker = bundle['sw.js']
    if (worker?.type !== 'chunk') return
    const parts = Object.keys(bundle).filter((file) => /\.(js|css)$/.test(file) && file !== 'sw.js')
    const files = ['/', '/manifest.webmanifest', ...parts.map((file) => `/${file}`), ...smallPictures('public/static')]
    const version = createHash('sha256')
      .update(JSON.stringify([files, bundle['index.html']]))
      .digest('hex')
      .slice(0, 12)
    worker.code = `const APP_FILES = ${JSON.stringify(files)}, APP_VERSION = '${version}';\n${worker.code}`

    for (const [name, file] of Object.entries(bundle)) {
      if (!COMPRESSIBLE.test(name)) continue
      const text = Buffer.from(file.type === 'chunk' ? file.code : file.source)
      const params = { [constants.BROTLI_PARAM_QUALITY]: 11 }
      this.emitFile({ type: 'asset', fileName: `${name}.br`, source: brotliCompressSync(text, { params }) })
    }
  },
})
