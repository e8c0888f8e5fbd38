/** Finds names of uploaded files in a text, also within URLs. */
const FILE_NAME_PATTERN = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.\w+/g

/**
 * Knows which records contain the names of which uploaded files, so that a file can be removed together with the last
 * record that uses it.
 */
export class FileReferences {
  /** File names by table and record id. Records without file names have no entry. */
  private readonly namesByTable = new Map<string, Map<string, string[]>>()
  private readonly referenceCounts = new Map<string, number>()
  /** Files that may no longer be in any record. `takeUnreferenced` checks them. */
  private readonly candidates = new Set<string>()

  /** Must be called with the JSON text of each new or changed record, and with null for each removed record. */
  updateRecord(table: string, id: string, record: string | null) {
    const names = record?.match(FILE_NAME_PATTERN) ?? []
    const records = this.namesByTable.get(table)
    const previousNames = records?.get(id) ?? []
    if (!names.length && !previousNames.length) return
    for (const name of names) this.referenceCounts.set(name, (this.referenceCounts.get(name) ?? 0) + 1)
    for (const name of previousNames) this.removeReference(name)
    if (!names.length) records!.delete(id)
    else if (records) records.set(id, names)
    else this.namesByTable.set(table, new Map([[id, names]]))
  }

  removeTable(table: string) {
    for (const names of this.namesByTable.get(table)?.values() ?? [])
      names.forEach((name) => this.removeReference(name))
    this.namesByTable.delete(table)
  }

  /** Whether any record contains the name of this file. */
  isReferenced(name: string) {
    return this.referenceCounts.has(name)
  }

  /** Makes the next `takeUnreferenced` check this file. */
  addCandidate(name: string) {
    this.candidates.add(name)
  }

  /** Returns the files that are no longer in any record, and clears the list of files to check. */
  takeUnreferenced(): string[] {
    const unused = [...this.candidates].filter((name) => !this.isReferenced(name))
    this.candidates.clear()
    return unused
  }

  private removeReference(name: string) {
    const count = this.referenceCounts.get(name)! - 1
    if (count) this.referenceCounts.set(name, count)
    else this.referenceCounts.delete(name)
    this.addCandidate(name)
  }
}
