/**
 * What an index looks at: a field of the records, or a function that returns a value for a record. Pass a constant
 * function, not a new arrow function each time, because every function gets its own index.
 */
export type IndexKey<T> = keyof T | ((row: Readonly<T>) => unknown)

/**
 * Finds the records that have a certain value, in the order in which they were added. If a value is a list, the record
 * is found by each of its items. Records without a value are left out, because a search for the text "undefined" would
 * find them.
 */
export class RecordIndex<T> {
  private readonly recordsByValue = new Map<string, Map<string, Readonly<T>>>()
  private readonly unsortedValues = new Set<string>()

  constructor(
    private readonly key: IndexKey<T>,
    private readonly getPosition: (id: string) => number,
  ) {}

  getRecordsWithValue(value: string) {
    const group = this.recordsByValue.get(value)
    if (!group) return []
    if (this.unsortedValues.delete(value)) {
      const sorted = [...group].sort(([firstId], [secondId]) => this.getPosition(firstId) - this.getPosition(secondId))
      this.recordsByValue.set(value, new Map(sorted))
    }
    return [...this.recordsByValue.get(value)!.values()]
  }

  /** Adds or replaces a record. `previousRow` is the version before the change. */
  setRecord(id: string, row: Readonly<T>, previousRow?: Readonly<T>) {
    const values = this.getValues(row)
    const previousValues = previousRow ? this.getValues(previousRow) : new Set<string>()
    for (const value of previousValues) if (!values.has(value)) this.removeFromGroup(value, id)
    for (const value of values) {
      if (!this.recordsByValue.has(value)) this.recordsByValue.set(value, new Map())
      this.recordsByValue.get(value)!.set(id, row)
      // The record is now the last one with this value, although it may be older than the others. So the records with
      // this value are sorted again before they are returned.
      if (previousRow && !previousValues.has(value)) this.unsortedValues.add(value)
    }
  }

  removeRecord(id: string, row: Readonly<T>) {
    for (const value of this.getValues(row)) this.removeFromGroup(value, id)
  }

  private removeFromGroup(value: string, id: string) {
    const group = this.recordsByValue.get(value)
    group?.delete(id)
    if (group?.size) return
    this.recordsByValue.delete(value)
    this.unsortedValues.delete(value)
  }

  private getValues(row: Readonly<T>): Set<string> {
    const value = typeof this.key === 'function' ? this.key(row) : row[this.key]
    return new Set([value ?? []].flat().map(String))
  }
}
