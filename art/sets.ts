import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

type IconSet = Record<string, { body: string }>

const { resolve } = createRequire(import.meta.url)
const sets = new Map<string, IconSet>()

/** Drawings by name. Read as text when first needed: to import a hundred megabytes takes ten seconds. */
export function iconSet(name: 'ri' | 'fluent-emoji'): IconSet {
  if (!sets.has(name))
    sets.set(name, JSON.parse(readFileSync(resolve(`@iconify-json/${name}/icons.json`), 'utf8')).icons)
  return sets.get(name)!
}
