import { parseUrls } from '../general/parse-urls'

const ESCAPES: [escape: string, character: string][] = [
  ['&quot;', '"'],
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&#39;', "'"],
]

/**
 * Returns the URLs of a post's pictures. `media` is a JSON list of {type, url}, which may have HTML escapes, or a text
 * with comma-separated URLs.
 */
export function getPictureUrls(media: unknown): string[] {
  if (!media) return []
  const text = ESCAPES.reduce(
    (unescaped, [escape, character]) => unescaped.replaceAll(escape, character),
    String(media),
  )
  return parseUrls(text, 'image').filter((url) => url.length >= 10 && /^\/|:\/\//.test(url))
}
