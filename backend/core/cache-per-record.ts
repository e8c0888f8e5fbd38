/**
 * Returns a function that computes a value for each record only once. The cache needs no clearing, because a changed
 * record is always a new object.
 */
export function cachePerRecord<T extends object, Value>(compute: (record: T) => Value): (record: T) => Value {
  const cache = new WeakMap<T, Value>()
  return (record) => {
    if (!cache.has(record)) cache.set(record, compute(record))
    return cache.get(record)!
  }
}
