/** Works something out once for each record. A changed record is a new object, so it is worked out anew. */
export function perRecord<T extends object, Value>(workOut: (record: T) => Value): (record: T) => Value {
  const known = new WeakMap<T, Value>()
  return (record) => {
    if (!known.has(record)) known.set(record, workOut(record))
    return known.get(record)!
  }
}
