type QueryValue = string | number | boolean | null | undefined

/**
 * An address of the backend or of a page: each placeholder gets the value of its name, and what is left becomes the
 * query. Values are encoded; null and undefined are left out, 0 and false are sent. A record travels as its JSON text.
 */
export function fillPath(path: string, values: Record<string, QueryValue | readonly QueryValue[]>): string {
  const query = { ...values }
  const filled = path.replace(/\{(\w+)\}/g, (_, name: string) => {
    delete query[name]
    return encodeURIComponent(String(values[name]))
  })
  const pairs = Object.entries(query).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter((one) => one !== null && one !== undefined)
      .map((one) => `${encodeURIComponent(key)}=${encodeURIComponent(String(one))}`),
  )
  if (!pairs.length) return filled
  return `${filled}${filled.includes('?') ? '&' : '?'}${pairs.join('&')}`
}
