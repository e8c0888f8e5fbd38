import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const { icons } = createRequire(import.meta.url)('@iconify-json/ri/icons.json') as {
  icons: Record<string, { body: string }>
}
const NAME = /['"`]ri:([a-z0-9-]+)['"`]/g

/** Sends each file of the app the outlines of the icons that it names, such as "ri:star-fill". */
export const iconsByName = (): Plugin => ({
  name: 'icons-by-name',
  transform(code, id) {
    if (!/\/(app|gallery)\/.*\.(vue|ts)($|\?)/.test(id) || id.includes('type=style')) return
    const named = [...new Set([...code.matchAll(NAME)].map(([, name]) => name))]
    if (!named.length) return
    const outlines = named.map((name) => {
      const outline = icons[name]?.body.match(/ d="([^"]+)"/)?.[1] ?? this.error(`there is no icon ri:${name}`)
      return [`ri:${name}`, outline]
    })
    return {
      code: `${code}
import { registerIcons as $registerIcons } from '/app/components/icons.ts'
$registerIcons(${JSON.stringify(Object.fromEntries(outlines))})`,
      map: null,
    }
  },
})
