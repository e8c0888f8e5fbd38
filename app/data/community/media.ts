import { $staticUrl } from '../../services/environment'

const ESCAPES: [escape: string, character: string][] = [
  ['&quot;', '"'],
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&#39;', "'"],
]

function entriesOf(text: string): string[] {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return text.split(',')
  }
  if (!Array.isArray(value)) return [text]
  return value.flatMap((one: { type?: string; url?: string } | null) => (one?.type === 'image' && one.url) || [])
}

/**
 * The addresses of a post's pictures. Its `media` is JSON text of a list of {type, url}, perhaps with HTML escapes; or
 * addresses with commas between them.
 */
export function picturesOf(media: unknown): string[] {
  if (!media) return []
  const text = ESCAPES.reduce((now, [escape, character]) => now.replaceAll(escape, character), String(media))
  return entriesOf(text)
    .map($staticUrl)
    .filter((url) => url.length >= 10 && /^\/|:\/\//.test(url))
}
