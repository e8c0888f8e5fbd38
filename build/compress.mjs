/**
 * Writes compressed copies of all text files that the backend serves into `dist/`: with Brotli, and with gzip because
 * browsers accept Brotli only over https. The backend can start before this script has finished. Until a copy exists,
 * it sends the original file.
 */
import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { setPriority } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

/**
 * The highest level takes three times as long and makes the files only 1 % smaller. So it is used only for the script
 * that every user loads first.
 */
const getBrotliLevel = (name) => (name.startsWith('assets/index-') ? 11 : 10)
const compressWithGzip = (text) => promisify(gzip)(text)
const compressWithBrotli = (text, name) =>
  promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: getBrotliLevel(name) } })
const compressors = { gz: compressWithGzip, br: compressWithBrotli }
const TEXT_FILE = /\.(js|css|html|json|svg|webmanifest)$/

// Lets more urgent processes run first. This line must run before the compression, because its threads inherit the
// priority when they start.
setPriority(10)
const root = join(import.meta.dirname, '..')

async function compressFile(folder, name) {
  for (const [extension, compressText] of Object.entries(compressors)) {
    const copy = join(root, 'dist', `${name}.${extension}`)
    if (existsSync(copy)) continue
    await mkdir(dirname(copy), { recursive: true })
    // Writes the file with another name first, so that the backend never sends an incomplete file.
    await writeFile(`${copy}.part`, await compressText(await readFile(join(root, folder, name)), name))
    await rename(`${copy}.part`, copy)
  }
}

const copies = ['dist', 'public'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true })
    .filter((name) => TEXT_FILE.test(name) && !name.includes('sample'))
    .map((name) => compressFile(folder, name)),
)
await Promise.all(copies)
