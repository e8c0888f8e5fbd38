/**
 * Finds the addresses in a text. They begin with "http" or "/". A comma belongs to an address unless another address or
 * nothing follows.
 */
const ADDRESSES = /(https?:\/|(?<![^\s",[\]]))\/([^\s",\]]|,(?![\s"/]|https?:|$))+/g

/**
 * Returns the addresses in a list that the backend stores in one of several forms: a list, JSON text, JSON text that was
 * converted into JSON again, or any text that contains addresses. Items of a list may also be objects with a `url`. If
 * `type` is set, objects with another `type` are left out.
 */
export function parseUrls(stored: unknown, type?: 'image'): string[] {
  let value = stored
  while (typeof value === 'string') {
    const text = value
    try {
      value = JSON.parse(text)
    } catch {
      value = text.match(ADDRESSES)
    }
  }
  return [value].flat().flatMap((item) => {
    const { url = item, type: itemType = type } = Object(item)
    const address = typeof url === 'string' ? url.replaceAll('"', '').trim() : ''
    return address && (!type || itemType === type) ? [address] : []
  })
}
