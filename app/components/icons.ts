import { send } from '../shell/http'

/** Outlines by name. The build adds to each file the icons that its text names, so they arrive with the page. */
const outlines: Record<string, string> = {}

export const registerIcons = (icons: Record<string, string>): void => void Object.assign(outlines, icons)

export const findIcon = (name: string): string | undefined => outlines[name]

/** For names that only the backend knows. Undefined when there is no such icon, or no network to ask. */
export async function loadIcon(name: string): Promise<string | undefined> {
  const [, short, letter] = name.match(/^ri:(([a-z0-9])[a-z0-9-]*)$/) ?? []
  if (!short) return undefined
  const { body } = await send({ url: `/static/icons/${letter}.json` }).catch(() => ({ body: null }))
  const outline = (body as Record<string, string> | null)?.[short]
  if (outline) outlines[name] = outline
  return outline
}
