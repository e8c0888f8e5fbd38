/** Separates URLs in a text. A comma may be part of a URL, so it only counts if another URL follows. */
const SEPARATOR = /[\s"[\]]+|,(?=[\s"/]|https?:|$)/
/** Finds a URL. It begins with "/" or "http", and other characters before "http" are ignored. */
const URL_IN_TEXT = /(^|https?:\/)\/.*/

/**
 * Returns the URLs in a list that the backend stores in one of several forms: a list, JSON text, JSON text that was
 * converted into JSON again, or any text that contains URLs. Items of a list may also be objects with a `url`.
 * If `requiredType` is set, objects with another `type` are left out.
 */
export function parseUrls(storedUrls: unknown, requiredType?: 'image'): string[] {
  let value = storedUrls
  while (typeof value === 'string') {
    const text = value
    try {
      value = JSON.parse(text)
    } catch {
      value = text.split(SEPARATOR).map((part) => URL_IN_TEXT.exec(part)?.[0])
    }
  }
  return [value].flat().flatMap((item) => {
    const { url = item, type = requiredType } = Object(item)
    const trimmedUrl = typeof url === 'string' ? url.replaceAll('"', '').trim() : ''
    return trimmedUrl && (!requiredType || type === requiredType) ? [trimmedUrl] : []
  })
}
