import productIds from './data/product-ids.json'
import propertyMapping from './data/product-property-mapping.json'
import sceneTaskConfig from './data/scene-task-config.json'
import { iconFiles } from './icons'
import { pictures } from './pictures'
import { regionTree } from './regions'
import { render } from './render'
import { iconSet } from './sets'
import { chime, silence } from './sounds'
import { stickerLayers, stickerPlan } from './stickers'

interface Recipe {
  (): string | Uint8Array | Promise<Uint8Array>
  /** What it is made from, where that can be told: the same makes the same file. */
  from?: unknown
}

const drawn: [string, Recipe][] = Object.entries({ ...pictures, ...stickerLayers }).map(([path, picture]) => [
  path,
  Object.assign(() => render(path, picture), { from: picture }),
])

/** The figures in all these pictures, as the set has them. */
export function ownFigures() {
  const names = [...JSON.stringify(drawn.map(([, { from }]) => from)).matchAll(/emoji:([\w-]+)/g)].map(
    ([, name]) => name!,
  )
  return { icons: Object.fromEntries(names.map((name) => [name, iconSet('fluent-emoji')[name]])) }
}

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
