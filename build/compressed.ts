import { readdirSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { Plugin } from 'vite'
import { forBrowsers } from './for-phones.ts'

/** The best level takes three times as long for one percent less. */
const brotli = { params: { [constants.BROTLI_PARAM_QUALITY]: 10 } }
const pack = { br: (text: Buffer) => promisify(brotliCompress)(text, brotli), gz: promisify(gzip) }
const TEXT = /\.(js|css|html|json|svg|webmanifest)$/

/** Lays compressed copies beside every text file that ships. Browsers take Brotli over https only, else gzip. */
export const compressed = (): Plugin => ({
  name: 'compressed',
  apply: forBrowsers,
  enforce: 'post',
  async writeBundle({ dir }) {
    const files = readdirSync(dir!, { recursive: true, encoding: 'utf8' }).filter((name) => TEXT.test(name))
    await Promise.all(
      files.map(async (name) => {
        const content = await readFile(join(dir!, name))
        for (const [ending, squeeze] of Object.entries(pack))
          await writeFile(join(dir!, `${name}.${ending}`), await squeeze(content))
      }),
    )
  },
})
