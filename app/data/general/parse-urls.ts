/** Separates addresses in a text. A comma may be part of an address, so it only counts if another address follows. */
const SEPARATOR = /[\s"[\]]+|,(?=[\s"/]|https?:|$)/
/**
 * Finds an address: a text that begins with "/", or the end of a text from "http://" or "https://" on. Other characters
 * before "http" are left out.
 */
const ADDRESS = /(^|https?:\/)\/.*/

/**
 * Returns the addresses in a list that the backend stores in one of several forms: a list, JSON text, JSON text that
 * was converted into JSON again, or any text that contains addresses. Items of a list may also be objects with a `url`.
 * If `type` is set, objects with another `type` are left out.
 */
export function parseUrls(stored: unknown, type?: 'image'): string[] {
  let value = stored
  while (typeof value === 'string') {
    const text = value
    try {
      value = JSON.parse(text)
    } catch {
      value = text.split(SEPARATOR).map((part) => ADDRESS.exec(part)?.[0])
    }
  }
  return [value].flat().flatMap((item) => {
    const { url = item, type: itemType = type } = Object(item)
    const address = typeof url === 'string' ? url.replaceAll('"', '').trim() : ''
    return address && (!type || itemType === type) ? [address] : []
  })
}
