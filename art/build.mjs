/**
 * Sees to it that nothing below `public/static/` is out of date. Run it as often as you like: `node art/build.mjs` does
 * nothing while the sources here and the packages they draw on are unchanged.
 *
 * Pictures and sounds that are missing are left to the backend, which has them made when they are first asked for, or
 * while nobody asks (`painter.ts`). With `--app` those of the app are made here, as packages for phones need them; with
 * `--all` also the samples, which tests choose as photos.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'

const art = import.meta.dirname
const out = join(art, '../public/static')
const planFile = join(art, '.cache/files.json')
const packages = [
  '@breezystack/lamejs',
  '@expo-google-fonts/zcool-kuaile',
  '@iconify-json/fluent-emoji',
  '@iconify-json/ri',
  'sharp',
]

const digest = (...parts) => createHash('sha256').update(parts.join('\n')).digest('hex')
const digestOf = (names) => digest(...names.flatMap((name) => [name, readFileSync(join(art, name), 'utf8')]))

const versions = packages.map((name) => `../node_modules/${name}/package.json`)
const sources = readdirSync(art, { recursive: true }).filter(
  (name) => /\.(ts|json|txt)$/.test(name) && !/^\.cache/.test(name),
)
const all = digestOf([...sources.sort(), ...versions])
const [extent] = process.argv.slice(2)
/** Texts take no time to make, and the build compresses them. */
const isWanted = (name) => extent === '--all' || (!name.startsWith('sample/') && (!!extent || name.endsWith('.json')))

/**
 * From the last time: the sources as a whole, for each file what it was made from, and which are too heavy to be kept on
 * every phone from the start.
 */
const last = { madeFrom: {}, ...(existsSync(planFile) && JSON.parse(readFileSync(planFile, 'utf8'))) }
const isMissing = (name) => isWanted(name) && !existsSync(join(out, name))

if (last.all !== all || Object.keys(last.madeFrom).some(isMissing)) {
  rmSync(planFile, { force: true })
  const started = performance.now()
  const brush = digestOf(['render.ts', 'palette.ts', ...versions])

  const { tsImport } = await import('tsx/esm/api')
  const { files, isHeavy, lay } = await tsImport('./files.ts', import.meta.url)
  const madeFrom = {}
  const missing = Object.entries(files).filter(([name, { from }]) => {
    madeFrom[name] = from ? digest(brush, JSON.stringify(from)) : all
    if (madeFrom[name] === last.madeFrom[name] && existsSync(join(out, name))) return false
    rmSync(join(out, name), { force: true })
    return isWanted(name)
  })
  await Promise.all(missing.map(([name]) => lay(name)))

  for (const entry of readdirSync(out, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    const name = path.slice(out.length + 1).replaceAll(sep, '/')
    if (entry.isFile() && !(name in files)) rmSync(path)
  }

  mkdirSync(dirname(planFile), { recursive: true })
  writeFileSync(planFile, JSON.stringify({ all, madeFrom, heavy: Object.keys(files).filter(isHeavy) }))
  const seconds = ((performance.now() - started) / 1000).toFixed(1)
  console.log(`${missing.length} files in public/static made anew, ${seconds} s`)
}
