import { sendHttpRequest } from '../shell/http'

/**
 * The outline (an SVG path) of each loaded icon, by its name. The build finds the icon names in each file and adds the
 * outlines to that file, so that icons appear together with their page.
 */
const outlines: Record<string, string> = {}

export const registerIcons = (icons: Record<string, string>): void => void Object.assign(outlines, icons)

export const findIcon = (name: string): string | undefined => outlines[name]

/**
 * Loads an icon that is not in the built app, because its name comes from the backend. Only `ri:` icons can be loaded.
 * Returns undefined if there is no such icon or the request fails.
 */
export async function loadIcon(name: string): Promise<string | undefined> {
  const [, shortName, firstCharacter] = name.match(/^ri:(([a-z0-9])[a-z0-9-]*)$/) ?? []
  if (!shortName) return undefined
  const { body } = await sendHttpRequest({ url: `/static/icons/${firstCharacter}.json` }).catch(() => ({ body: null }))
  const outline = (body as Record<string, string> | null)?.[shortName]
  if (outline) outlines[name] = outline
  return outline
}
