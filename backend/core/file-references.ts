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
  /** Files that may no longer be in any record. `findUnusedFiles` checks them. */
  private readonly filesToCheck = new Set<string>()

  /** Must be called with the JSON text of each new or changed record, and with null for each removed record. */
  updateReferences(tableName: string, recordId: string, recordJson: string | null) {
    const names = recordJson?.match(FILE_NAME_PATTERN) ?? []
    const records = this.namesByTable.get(tableName)
    const previousNames = records?.get(recordId) ?? []
    if (!names.length && !previousNames.length) return
    for (const name of names) this.referenceCounts.set(name, (this.referenceCounts.get(name) ?? 0) + 1)
    for (const name of previousNames) this.removeReference(name)
    if (!names.length) records!.delete(recordId)
    else if (records) records.set(recordId, names)
    else this.namesByTable.set(tableName, new Map([[recordId, names]]))
  }

  removeReferencesOfTable(tableName: string) {
    for (const names of this.namesByTable.get(tableName)?.values() ?? [])
      names.forEach((name) => this.removeReference(name))
    this.namesByTable.delete(tableName)
  }

  /** Whether any record contains the name of this file. */
  isReferenced(fileName: string) {
    return this.referenceCounts.has(fileName)
  }

  /** Makes the next `findUnusedFiles` check whether a record still contains the name of this file. */
  scheduleFileCheck(fileName: string) {
    this.filesToCheck.add(fileName)
  }

  /** Returns the scheduled files that are no longer in any record, and clears the schedule. */
  findUnusedFiles(): string[] {
    const unused = [...this.filesToCheck].filter((name) => !this.isReferenced(name))
    this.filesToCheck.clear()
    return unused
  }

  private removeReference(name: string) {
    const count = this.referenceCounts.get(name)! - 1
    if (count) this.referenceCounts.set(name, count)
    else this.referenceCounts.delete(name)
    this.scheduleFileCheck(name)
  }
}
