/** An uploaded file, alone or at the end of its address. */
const FILE = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.\w+/g

/** Which records name which uploaded files, so that a file can go with the last of them. */
export class FileUse {
  /** For each table the names in its records; most records have none. */
  private readonly named = new Map<string, Map<string, string[]>>()
  private readonly counts = new Map<string, number>()
  /** Files that may be of no use any more. */
  private readonly doubted = new Set<string>()

  /** What a record says now; null once it is removed. */
  note(table: string, id: string, record: string | null) {
    const now = record?.match(FILE) ?? []
    const records = this.named.get(table)
    const before = records?.get(id) ?? []
    if (!now.length && !before.length) return
    for (const name of now) this.counts.set(name, (this.counts.get(name) ?? 0) + 1)
    for (const name of before) this.release(name)
    if (!now.length) records!.delete(id)
    else if (records) records.set(id, now)
    else this.named.set(table, new Map([[id, now]]))
  }

  forgetTable(table: string) {
    for (const names of this.named.get(table)?.values() ?? []) names.forEach((name) => this.release(name))
    this.named.delete(table)
  }

  isNamed(name: string) {
    return this.counts.has(name)
  }

  doubt(name: string) {
    this.doubted.add(name)
  }

  /** The doubted files that no record names. After this call no file is in doubt. */
  takeUnused(): string[] {
    const unused = [...this.doubted].filter((name) => !this.isNamed(name))
    this.doubted.clear()
    return unused
  }

  private release(name: string) {
    const left = this.counts.get(name)! - 1
    if (left) this.counts.set(name, left)
    else this.counts.delete(name)
    this.doubt(name)
  }
}
