/** Outlines by name. The build adds to each file the icons that its text names, so they arrive with the page. */
const outlines: Record<string, string> = {}

export const registerIcons = (icons: Record<string, string>): void => void Object.assign(outlines, icons)

export const findIcon = (name: string): string | undefined => outlines[name]

/** For names that only the backend knows: the whole set, loaded at first need. Unknown names draw nothing. */
export async function loadIcon(name: string): Promise<string> {
  try {
    const { default: set } = await import('@iconify-json/ri/icons.json')
    return (outlines[name] = set.icons[name.replace('ri:', '')]?.body.match(/ d="([^"]+)"/)?.[1] ?? '')
  } catch {
    return ''
  }
}
