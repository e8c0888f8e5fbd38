import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const iconsOf = (set: string): Record<string, { body: string }> =>
  createRequire(import.meta.url)(`@iconify-json/${set}/icons.json`).icons
const sets: Record<string, ReturnType<typeof iconsOf>> = { ri: iconsOf('ri'), mdi: iconsOf('mdi') }
const NAME = /['"`]((ri|mdi):([a-z0-9-]+))['"`]/g

/** Sends each file of the app the outlines of the icons that it names, such as "ri:star-fill". */
export const iconsByName = (): Plugin => ({
  name: 'icons-by-name',
  transform(code, id) {
    if (!/\/(app|gallery)\/.*\.(vue|ts)($|\?)/.test(id) || id.includes('type=style')) return
    const outlines = [...code.matchAll(NAME)].map(([, name, set, short]) => {
      const outline = sets[set]![short]?.body.match(/ d="([^"]+)"/)?.[1]
      return [name, outline ?? this.error(`there is no icon ${name}`)]
    })
    if (!outlines.length) return
    return {
      code: `${code}
import { registerIcons as $registerIcons } from '/app/components/icons.ts'
$registerIcons(${JSON.stringify(Object.fromEntries(outlines))})`,
      map: null,
    }
  },
})
