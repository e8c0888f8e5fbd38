/**
 * Updates the files below `public/static/`, which all scripts in this folder generate. `node art/build.mjs` can be run
 * at any time: it does nothing if neither the scripts nor the packages they use have changed.
 *
 * It deletes outdated files, but usually creates only the JSON files. The backend lets `painter.ts` create the pictures
 * and sounds when they are first requested, or in the background. With `--app` this script creates all files of the
 * app, because packages for phones contain them. With `--all` it also creates the sample pictures, which tests use as
 * photos.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'

const scriptFolder = import.meta.dirname
const outputFolder = join(scriptFolder, '../public/static')
/**
 * This file has a hash for each generated file, to find outdated ones. The backend and the offline mode read it too.
 */
const listFile = join(scriptFolder, '.cache/files.json')
const packages = [
  '@breezystack/lamejs',
  '@expo-google-fonts/zcool-kuaile',
  '@iconify-json/fluent-emoji',
  '@iconify-json/ri',
  'sharp',
]

const hashTexts = (...texts) => createHash('sha256').update(texts.join('\n')).digest('hex')
/** Returns a hash of the names and contents of files. */
const hashFiles = (names) =>
  hashTexts(...names.flatMap((name) => [name, readFileSync(join(scriptFolder, name), 'utf8')]))

const packageFiles = packages.map((name) => `../node_modules/${name}/package.json`)
const sourceFiles = readdirSync(scriptFolder, { recursive: true }).filter(
  (name) => /\.(ts|json|txt)$/.test(name) && !/^\.cache/.test(name),
)
const sourceHash = hashFiles([...sourceFiles.sort(), ...packageFiles])
const [option] = process.argv.slice(2)
/**
 * Whether this run must create a file. The app's JSON files are always created, because that is quick and the build
 * compresses them.
 */
const shouldGenerateFile = (name) =>
  option === '--all' || (!name.startsWith('sample/') && (!!option || name.endsWith('.json')))

/**
 * The result of the last run. `all` is the hash of all sources, `madeFrom` has a hash for each file, and `heavy` lists
 * pictures that phones don't store in advance for offline use.
 */
const lastRun = { madeFrom: {}, ...(existsSync(listFile) && JSON.parse(readFileSync(listFile, 'utf8'))) }
const isFileMissing = (name) => shouldGenerateFile(name) && !existsSync(join(outputFolder, name))

if (lastRun.all !== sourceHash || Object.keys(lastRun.madeFrom).some(isFileMissing)) {
  // Deletes the list of the last run first. If this run is interrupted, the next one finds no list and starts again.
  rmSync(listFile, { force: true })
  const startTime = performance.now()
  // The renderer and the shared gradients influence every picture.
  const rendererHash = hashFiles(['render.ts', 'palette.ts', ...packageFiles])

  const { tsImport } = await import('tsx/esm/api')
  const { files, generateFile, isLargePicture } = await tsImport('./files.ts', import.meta.url)
  const madeFrom = {}
  const outdatedFiles = Object.entries(files).filter(([name, { source }]) => {
    madeFrom[name] = source ? hashTexts(rendererHash, JSON.stringify(source)) : sourceHash
    if (madeFrom[name] === lastRun.madeFrom[name] && existsSync(join(outputFolder, name))) return false
    rmSync(join(outputFolder, name), { force: true })
    return shouldGenerateFile(name)
  })
  await Promise.all(outdatedFiles.map(([name]) => generateFile(name)))

  // Deletes files that no script generates any more.
  for (const entry of readdirSync(outputFolder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    const name = path.slice(outputFolder.length + 1).replaceAll(sep, '/')
    if (entry.isFile() && !(name in files)) rmSync(path)
  }

  mkdirSync(dirname(listFile), { recursive: true })
  const heavy = Object.keys(files).filter(isLargePicture)
  writeFileSync(listFile, JSON.stringify({ all: sourceHash, madeFrom, heavy }))
  const seconds = ((performance.now() - startTime) / 1000).toFixed(1)
  console.log(`${outdatedFiles.length} files in public/static made anew, ${seconds} s`)
}
