/**
 * Lays compressed copies of every text that the backend serves into `dist/`. Browsers take Brotli over https only, else
 * gzip. Nobody has to wait for it: texts go out as they are until their copies are there.
 */
import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { setPriority } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

/** The best level takes three times as long for one percent less. */
const brotli = { params: { [constants.BROTLI_PARAM_QUALITY]: 10 } }
const pack = { gz: promisify(gzip), br: (text) => promisify(brotliCompress)(text, brotli) }
const TEXT = /\.(js|css|html|json|svg|webmanifest)$/

// Before its threads start: they take it over.
setPriority(10)
const root = join(import.meta.dirname, '..')

async function compress(folder, name) {
  for (const [ending, squeeze] of Object.entries(pack)) {
    const copy = join(root, 'dist', `${name}.${ending}`)
    if (existsSync(copy)) continue
    await mkdir(dirname(copy), { recursive: true })
    // Whoever finds a copy finds it whole.
    await writeFile(`${copy}.part`, await squeeze(await readFile(join(root, folder, name))))
    await rename(`${copy}.part`, copy)
  }
}

const texts = ['dist', 'public'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true })
    .filter((name) => TEXT.test(name) && !name.includes('sample'))
    .map((name) => compress(folder, name)),
)
await Promise.all(texts)
