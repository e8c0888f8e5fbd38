/** Works something out once for each record, and anew when it has changed: then it is another one. */
export function perRecord<T extends object, Value>(workOut: (record: T) => Value): (record: T) => Value {
  const known = new WeakMap<T, Value>()
  return (record) => {
    if (!known.has(record)) known.set(record, workOut(record))
    return known.get(record)!
  }
}
