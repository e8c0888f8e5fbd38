type QueryValue = string | number | boolean | null | undefined

/**
 * Fills the placeholders such as `{id}` in the path of an endpoint or a page. Values without a placeholder become the
 * query. Null and undefined are left out, 0 and false are not. Pass an object as JSON text.
 */
export function fillPath(path: string, values: Record<string, QueryValue | readonly QueryValue[]>): string {
  const query = { ...values }
  const filled = path.replace(/\{(\w+)\}/g, (_, name: string) => {
    delete query[name]
    return encodeURIComponent(String(values[name]))
  })
  const pairs = Object.entries(query).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter((item) => item !== null && item !== undefined)
      .map((item) => `${encodeURIComponent(key)}=${encodeURIComponent(String(item))}`),
  )
  if (!pairs.length) return filled
  return `${filled}${filled.includes('?') ? '&' : '?'}${pairs.join('&')}`
}
