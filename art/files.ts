import { mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import productIds from './data/product-ids.json'
import propertyMapping from './data/product-property-mapping.json'
import sceneTaskConfig from './data/scene-task-config.json'
import type { Picture } from './draw'
import { iconFiles } from './icons'
import { pictures } from './pictures'
import { readRegionTree } from './regions'
import { hasManyPixels, renderPicture } from './render'
import { createChime, createSilence } from './sounds'
import { stickerLayers, formatStickersAsJson } from './stickers'

/** A function that creates the content of a file. */
interface FileGenerator {
  (): string | Uint8Array | Promise<Uint8Array>
  /**
   * The drawing from which an image file is rendered. `build.mjs` compares it with the last one, to find out whether
   * the file must be rendered again.
   */
  source?: Picture | Picture[]
}

const pictureFiles: [string, FileGenerator][] = Object.entries({ ...pictures, ...stickerLayers }).map(
  ([path, picture]) => [path, Object.assign(() => renderPicture(path, picture), { source: picture })],
)

/** All generated files: their path below `public/static/`, and the function that creates the content. */
export const files: Record<string, FileGenerator> = {
  ...Object.fromEntries(pictureFiles),
  ...iconFiles,
  'sample/sticker/plan.json': formatStickersAsJson,
  'music/tishiyin.mp3': createChime,
  'mp3/wus.mp3': createSilence,
  'address/ChinaCitys.json': () => JSON.stringify(readRegionTree()),
  'json/product-ids.json': () => JSON.stringify(productIds),
  'json/product-property-mapping.json': () => JSON.stringify(propertyMapping),
  'product-property-mapping.json': () => JSON.stringify(propertyMapping),
  'json/scene-task-config.json': () => JSON.stringify(sceneTaskConfig),
}

/** Whether a file is a large PNG. Phones don't store these in advance for offline use. */
export function isLargePicture(name: string): boolean {
  const { source } = files[name]!
  return name.endsWith('.png') && !!source && !Array.isArray(source) && hasManyPixels(source)
}

// ---- Writing files -----------------------------------------------------------------------------------------------

const OUTPUT_FOLDER = join(import.meta.dirname, '../public/static')
export const getOutputPath = (name: string) => join(OUTPUT_FOLDER, name)

async function writeGeneratedFile(name: string) {
  const path = getOutputPath(name)
  const temporaryPath = `${path}.${process.pid}.part`
  const content = await files[name]!()
  await mkdir(dirname(path), { recursive: true })
  // Written under another name first, so that nobody can read an incomplete file.
  await writeFile(temporaryPath, content)
  await rename(temporaryPath, path)
}

const runningGenerations = new Map<string, Promise<void>>()

/** Creates one of `files` and writes it to `public/static/`. Simultaneous calls for the same file share one run. */
export function generateFile(name: string): Promise<void> {
  const running = runningGenerations.get(name)
  if (running) return running
  const generation = writeGeneratedFile(name).finally(() => runningGenerations.delete(name))
  runningGenerations.set(name, generation)
  return generation
}
