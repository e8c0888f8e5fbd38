import { mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import productIds from './data/product-ids.json'
import propertyMapping from './data/product-property-mapping.json'
import sceneTaskConfig from './data/scene-task-config.json'
import type { Picture } from './draw'
import { iconFiles } from './icons'
import { pictures } from './pictures'
import { regionTree } from './regions'
import { isWide, render } from './render'
import { chime, silence } from './sounds'
import { stickerLayers, stickerPlan } from './stickers'

interface Recipe {
  (): string | Uint8Array | Promise<Uint8Array>
  /** What it is made from, where that can be told: the same makes the same file. */
  from?: Picture | Picture[]
}

const drawn: [string, Recipe][] = Object.entries({ ...pictures, ...stickerLayers }).map(([path, picture]) => [
  path,
  Object.assign(() => render(path, picture), { from: picture }),
])

/** Everything that the app ships: its path under `public/static/` and how it is made. */
export const files: Record<string, Recipe> = {
  ...Object.fromEntries(drawn),
  ...iconFiles,
  'sample/sticker/plan.json': stickerPlan,
  'music/tishiyin.mp3': chime,
  'mp3/wus.mp3': silence,
  'address/ChinaCitys.json': () => JSON.stringify(regionTree()),
  'json/product-ids.json': () => JSON.stringify(productIds),
  'json/product-property-mapping.json': () => JSON.stringify(propertyMapping),
  'product-property-mapping.json': () => JSON.stringify(propertyMapping),
  'json/scene-task-config.json': () => JSON.stringify(sceneTaskConfig),
}

/** Pictures too heavy to be kept on every phone from the start. */
export function isHeavy(name: string): boolean {
  const { from } = files[name]!
  return name.endsWith('.png') && !!from && !Array.isArray(from) && isWide(from)
}

// ---- Where they lie ----------------------------------------------------------------------------------------------

const out = join(import.meta.dirname, '../public/static')
export const pathOf = (name: string) => join(out, name)

async function make(name: string) {
  const path = pathOf(name)
  const part = `${path}.${process.pid}.part`
  const content = await files[name]!()
  await mkdir(dirname(path), { recursive: true })
  // Whoever finds the file finds it whole.
  await writeFile(part, content)
  await rename(part, path)
}

const underWay = new Map<string, Promise<void>>()

/** Makes one of `files` and lays it in its place, once for all who ask at the same time. */
export function lay(name: string): Promise<void> {
  const known = underWay.get(name)
  if (known) return known
  const made = make(name).finally(() => underWay.delete(name))
  underWay.set(name, made)
  return made
}
