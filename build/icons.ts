import { createRequire } from 'node:module'
import type { Plugin, Rolldown } from 'vite'

const loadIconSet = (set: string): Record<string, { body: string }> =>
  createRequire(import.meta.url)(`@iconify-json/${set}/icons.json`).icons
const iconSets: Record<string, ReturnType<typeof loadIconSet>> = { ri: loadIconSet('ri'), mdi: loadIconSet('mdi') }
const ICON_NAME = /['"`]((ri|mdi):([a-z0-9-]+))['"`]/g

/**
 * Finds names of icons, such as "ri:star-fill", in a file of the app and adds the SVG paths of these icons to the file.
 * So a page loads only the icons that it shows.
 */
function addIconsToFile(this: Rolldown.TransformPluginContext, code: string, path: string) {
  if (!/\/(app|gallery)\/.*\.(vue|ts)($|\?)/.test(path) || path.includes('type=style')) return
  const svgPaths = [...code.matchAll(ICON_NAME)].map(([, name, set, shortName]) => {
    const svgPath = iconSets[set]![shortName]?.body.match(/ d="([^"]+)"/)?.[1]
    return [name, svgPath ?? this.error(`there is no icon ${name}`)]
  })
  if (!svgPaths.length) return
  return {
    code: `${code}
import { registerIcons as $registerIcons } from '/app/components/icons.ts'
$registerIcons(${JSON.stringify(Object.fromEntries(svgPaths))})`,
    map: null,
  }
}

/** Adds to each file of the app the icons that it mentions. */
export const iconsPlugin = (): Plugin => ({ name: 'icons-by-name', transform: addIconsToFile })
