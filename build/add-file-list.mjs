import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * Length of the longest script or stylesheet that is cached in advance. Longer ones, such as the complete icon set, are
 * cached when a page first loads them.
 */
const MAX_CODE_LENGTH = 300 * 1024

/**
 * Writes the list of the app's files into the service worker in `dist/`, which caches them for use without a network.
 * The files of the first page come first.
 */
export function addFileListToServiceWorker(root) {
  const readTextFile = (path) => readFileSync(join(root, path), 'utf8')
  const codeFiles = readdirSync(join(root, 'dist/assets'))
    .filter((name) => /\.(js|css)$/.test(name))
    .map((name) => ({ url: `/assets/${name}`, code: readTextFile(`dist/assets/${name}`) }))
    .filter(({ code }) => code.length <= MAX_CODE_LENGTH)
  // `art/build.mjs` writes this list of all pictures. Many of them have not been drawn yet.
  const { madeFrom, heavy } = JSON.parse(readTextFile('art/.cache/files.json'))
  // Some code builds the URL of a picture from parts, such as `/static/cat/${number}.png`. Such code contains only the
  // picture's folder, followed by `${`.
  const containsUrl = (code, url) => code.includes(url.slice(1)) || code.includes(`${dirname(url)}/\${`)
  const allCode = codeFiles.map(({ code }) => code).join()
  // Pictures that the code of the app uses. Sample pictures are left out, because the service worker caches them when
  // they are first shown.
  const pictures = Object.keys(madeFrom)
    .filter((name) => /\.(png|jpg|svg)$/.test(name) && !name.startsWith('sample/') && !heavy.includes(name))
    .map((name) => `/static/${name}`)
    .filter((url) => containsUrl(allCode, url))

  const page = readTextFile('dist/index.html')
  const firstScripts = codeFiles.filter(({ url }) => page.includes(url)).map(({ code }) => code)
  const firstPageCode = [page, ...firstScripts].join()
  const isOnFirstPage = (url) => containsUrl(firstPageCode, url)
  const files = ['/manifest.webmanifest', ...codeFiles.map(({ url }) => url), ...pictures]
  files.sort((one, other) => isOnFirstPage(other) - isOnFirstPage(one))
  const hash = createHash('sha256').update(JSON.stringify([files, madeFrom]))
  for (const name of ['dist/index.html', 'public/manifest.webmanifest']) hash.update(readTextFile(name))
  // The names of these files contain no hash, so the version must depend on their content.
  for (const name of readdirSync(join(root, 'dist/static'))) hash.update(readTextFile(`dist/static/${name}`))
  const version = hash.digest('hex').slice(0, 12)
  const worker = `const APP_FILES = ${JSON.stringify(files)}, APP_VERSION = '${version}';\n${readTextFile('dist/sw.js')}`
  writeFileSync(join(root, 'dist/sw.js'), worker)
}
