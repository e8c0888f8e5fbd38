import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const loadIconSet = (set: string): Record<string, { body: string }> =>
  createRequire(import.meta.url)(`@iconify-json/${set}/icons.json`).icons
const iconSets: Record<string, ReturnType<typeof loadIconSet>> = { ri: loadIconSet('ri'), mdi: loadIconSet('mdi') }
const ICON_NAME = /['"`]((ri|mdi):([a-z0-9-]+))['"`]/g

/**
 * Finds names of icons, such as "ri:star-fill", in each file of the app and adds the SVG paths of these icons to the
 * file. So a page loads only the icons that it shows.
 */
export const iconsPlugin = (): Plugin => ({
  name: 'icons-by-name',
  transform(code, id) {
    if (!/\/(app|gallery)\/.*\.(vue|ts)($|\?)/.test(id) || id.includes('type=style')) return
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
  },
})
