import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

type IconSet = Record<string, { body: string }>

const { resolve } = createRequire(import.meta.url)
const sets = new Map<string, IconSet>()

function read(path: string): IconSet {
  if (!sets.has(path)) sets.set(path, JSON.parse(readFileSync(path, 'utf8')).icons)
  return sets.get(path)!
}

/** Drawings by name. Read as text when first needed: to import a hundred megabytes takes ten seconds. */
export const iconSet = (name: 'ri' | 'fluent-emoji') => read(resolve(`@iconify-json/${name}/icons.json`))

/** The figures that the pictures here show, which the build puts aside: the whole set still takes seconds to read. */
export const OWN_FIGURES = join(import.meta.dirname, '.cache/figures.json')

export const figure = (name: string) =>
  (existsSync(OWN_FIGURES) ? read(OWN_FIGURES)[name] : undefined) ?? iconSet('fluent-emoji')[name]
