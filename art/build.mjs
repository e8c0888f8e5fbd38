/**
 * Makes everything below `public/static/`. Run it as often as you like: `node art/build.mjs` does nothing while
 * the sources here and the packages they draw on are unchanged, and else draws only what has changed.
 *
 * Sample pictures are left to the backend, which has them drawn when they are first asked for. With `--all` they are
 * drawn here: tests choose them as photos.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'

const art = import.meta.dirname
const out = join(art, '../public/static')
const stampFile = join(art, '.cache/files.json')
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
const isWanted = (name) => process.argv.includes('--all') || !name.startsWith('sample/')

/** From the last time: the sources as a whole, and for each file what it was made from. */
const last = { madeFrom: {}, ...(existsSync(stampFile) && JSON.parse(readFileSync(stampFile, 'utf8'))) }
const isMissing = (name) => isWanted(name) && !existsSync(join(out, name))

if (last.all !== all || Object.keys(last.madeFrom).some(isMissing)) {
  rmSync(stampFile, { force: true })
  const started = performance.now()
  const brush = digestOf(['render.ts', 'palette.ts', ...versions])

  const { tsImport } = await import('tsx/esm/api')
  const { files, ownFigures } = await tsImport('./files.ts', import.meta.url)
  mkdirSync(dirname(stampFile), { recursive: true })
  writeFileSync(join(art, '.cache/figures.json'), JSON.stringify(ownFigures()))
  const madeFrom = {}
  let made = 0
  await Promise.all(
    Object.entries(files).map(async ([name, make]) => {
      const path = join(out, name)
      madeFrom[name] = make.from ? digest(brush, JSON.stringify(make.from)) : all
      if (madeFrom[name] === last.madeFrom[name] && existsSync(path)) return
      if (!isWanted(name)) return rmSync(path, { force: true })
      const content = Buffer.from(await make())
      // A file that stays as it was is no reason to build the app anew.
      if (existsSync(path) && content.equals(readFileSync(path))) return
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, content)
      made++
    }),
  )
  for (const entry of readdirSync(out, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    if (entry.isFile() && !(path.slice(out.length + 1).replaceAll(sep, '/') in files)) rmSync(path)
  }

  writeFileSync(stampFile, JSON.stringify({ all, madeFrom }))
  const seconds = ((performance.now() - started) / 1000).toFixed(1)
  console.log(`${made} files in public/static made anew, ${seconds} s`)
}
