/**
 * A field of the records, or a function of a record. The groups are kept for each function: pass a constant, not a new
 * arrow function with each call.
 */
export type Key<T> = keyof T | ((row: Readonly<T>) => unknown)

/**
 * Records by a value that they share, each group in the order of adding. A list counts under each of its values; a record
 * without a value is in no group, or whoever asks for the text "undefined" would find it.
 */
export class Groups<T> {
  private readonly groups = new Map<string, Map<string, Readonly<T>>>()
  private readonly unsorted = new Set<string>()

  constructor(
    private readonly key: Key<T>,
    private readonly placeOf: (id: string) => number,
  ) {}

  get(value: string) {
    const group = this.groups.get(value)
    if (!group) return []
    if (this.unsorted.delete(value)) {
      const sorted = [...group].sort(([one], [other]) => this.placeOf(one) - this.placeOf(other))
      this.groups.set(value, new Map(sorted))
    }
    return [...this.groups.get(value)!.values()]
  }

  put(id: string, row: Readonly<T>, old?: Readonly<T>) {
    const values = this.valuesOf(row)
    const before = old ? this.valuesOf(old) : new Set<string>()
    for (const value of before) if (!values.has(value)) this.dropFrom(value, id)
    for (const value of values) {
      if (!this.groups.has(value)) this.groups.set(value, new Map())
      this.groups.get(value)!.set(id, row)
      // It was put at the end of the group, though it may be older than others there.
      if (old && !before.has(value)) this.unsorted.add(value)
    }
  }

  drop(id: string, row: Readonly<T>) {
    for (const value of this.valuesOf(row)) this.dropFrom(value, id)
  }

  private dropFrom(value: string, id: string) {
    const group = this.groups.get(value)
    group?.delete(id)
    if (group?.size) return
    this.groups.delete(value)
    this.unsorted.delete(value)
  }

  private valuesOf(row: Readonly<T>): Set<string> {
    const value = typeof this.key === 'function' ? this.key(row) : row[this.key]
    return new Set([value ?? []].flat().map(String))
  }
}
