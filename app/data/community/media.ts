import { $staticUrl } from '../../services/environment'

const ESCAPES: [escape: string, character: string][] = [
  ['&quot;', '"'],
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&#39;', "'"],
]

function parsePictureUrls(text: string): string[] {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return text.split(',')
  }
  if (!Array.isArray(value)) return [text]
  return value.flatMap((item: { type?: string; url?: string } | null) => (item?.type === 'image' && item.url) || [])
}

/**
 * Returns the addresses of a post's pictures. `media` is a JSON list of {type, url}, which may have HTML escapes, or a
 * text with comma-separated addresses.
 */
export function picturesOf(media: unknown): string[] {
  if (!media) return []
  const text = ESCAPES.reduce(
    (unescaped, [escape, character]) => unescaped.replaceAll(escape, character),
    String(media),
  )
  return parsePictureUrls(text)
    .map($staticUrl)
    .filter((url) => url.length >= 10 && /^\/|:\/\//.test(url))
}
