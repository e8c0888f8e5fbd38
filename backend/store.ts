import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

export type Id = string | number

/** One kind of record: where it is kept and the sample content it starts with. */
export interface TableDefinition<T extends { id: Id }> {
  name: string
  sample: () => T[]
  /** False for what may go when the process ends. */
  saved: boolean
  /** Oldest records beyond this number are dropped. */
  keep: number
}

export function defineTable<T extends { id: Id }>(
  name: string,
  sample: () => T[] = () => [],
  { saved = true, keep = Infinity } = {},
): TableDefinition<T> {
  return { name, sample, saved, keep }
}

interface SavedTable {
  lastId: number
  rows: { id: Id }[]
}

/**
 * The records of one kind, in the order in which they were added. A record is never changed in place:
 * `update` puts a new one, so whoever holds an old one holds a snapshot.
 */
export class Table<T extends { id: Id }> {
  private rows = new Map<string, Readonly<T>>()
  private lastId = 0

  constructor(
    readonly definition: TableDefinition<T>,
    private readonly changed: () => void,
    content?: SavedTable,
  ) {
    this.fill((content?.rows as T[]) ?? definition.sample())
    this.lastId = Math.max(this.lastId, content?.lastId ?? 0)
  }

  /** Ids are compared as text: calls carry them as text or as numbers. */
  get(id: Id | null | undefined) {
    return this.rows.get(String(id))
  }

  all() {
    return [...this.rows.values()]
  }

  filter(test: (row: Readonly<T>) => boolean) {
    return this.all().filter(test)
  }

  find(test: (row: Readonly<T>) => boolean) {
    for (const row of this.rows.values()) if (test(row)) return row
    return undefined
  }

  /** Without an id the record gets the next number. */
  add(row: Omit<T, 'id'> & { id?: T['id'] }): Readonly<T> {
    const added = { ...row, id: row.id ?? this.lastId + 1 } as T
    this.put(added)
    if (this.rows.size > this.definition.keep) this.rows.delete(this.rows.keys().next().value!)
    this.changed()
    return added
  }

  update(id: Id, changes: Partial<Omit<T, 'id'>>): Readonly<T> {
    const row = this.get(id)
    if (!row) throw new Error(`${this.definition.name}: no record ${id}`)
    const updated = { ...row, ...changes }
    this.put(updated)
    this.changed()
    return updated
  }

  remove(id: Id) {
    const removed = this.rows.delete(String(id))
    if (removed) this.changed()
    return removed
  }

  reset() {
    this.fill(this.definition.sample())
    this.changed()
  }

  toJSON(): SavedTable {
    return { lastId: this.lastId, rows: this.all() }
  }

  private fill(rows: T[]) {
    this.rows.clear()
    for (const row of rows) this.put(row)
  }

  private put(row: Readonly<T>) {
    this.rows.set(String(row.id), row)
    if (typeof row.id === 'number') this.lastId = Math.max(this.lastId, row.id)
  }
}

/** All records, in memory and in one file. */
export class Store {
  private readonly file: string
  private readonly tables = new Map<string, Table<never>>()
  /** Each table as JSON text; a change removes the text, so that a save only turns into text what is new. */
  private readonly texts = new Map<string, string>()
  private changes = 0
  private written = 0
  private writing?: Promise<void>
  private timer?: NodeJS.Timeout

  constructor(dataDir: string) {
    mkdirSync(dataDir, { recursive: true })
    this.file = join(dataDir, 'records.json')
    for (const [name, content] of Object.entries(this.read())) this.texts.set(name, JSON.stringify(content))
  }

  /** The table of a definition; every caller gets the same one. */
  open<T extends { id: Id }>(definition: TableDefinition<T>): Table<T> {
    const { name, saved } = definition
    const known = this.tables.get(name) as Table<T> | undefined
    if (known) return known
    const text = saved ? this.texts.get(name) : undefined
    const table = new Table(definition, () => saved && this.changed(name), text && JSON.parse(text))
    this.tables.set(name, table as unknown as Table<never>)
    if (saved && !text) this.changed(name)
    return table
  }

  /** Resolves once every change made so far is on disk. Callers that come together share one write. */
  async saved() {
    const wanted = this.changes
    while (this.written < wanted) {
      this.writing ??= this.write().finally(() => (this.writing = undefined))
      await this.writing
    }
  }

  /** Back to the sample content. */
  reset() {
    for (const table of this.tables.values()) table.reset()
  }

  async close() {
    await this.saved()
    clearTimeout(this.timer)
  }

  private changed(name: string) {
    this.changes++
    this.texts.delete(name)
    // Changes that no request waits for, such as those of simulated devices.
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      this.saved().catch((error) => console.error('Saving failed:', error.message))
    }, 1000).unref()
  }

  private async write() {
    const version = this.changes
    for (const [name, table] of this.tables) {
      if (table.definition.saved && !this.texts.has(name)) this.texts.set(name, JSON.stringify(table))
    }
    const entries = [...this.texts].map(([name, text]) => `${JSON.stringify(name)}:${text}`)
    await writeFile(`${this.file}.new`, `{${entries.join(',\n')}}`, { flush: true })
    await rename(`${this.file}.new`, this.file)
    this.written = version
  }

  private read(): Record<string, SavedTable> {
    if (!existsSync(this.file)) return {}
    try {
      const content = JSON.parse(readFileSync(this.file, 'utf8'))
      if (Object.values<SavedTable>(content).every((table) => Array.isArray(table.rows))) return content
      throw new Error('not the expected form')
    } catch (error) {
      const kept = `${this.file}.damaged-${Date.now()}`
      renameSync(this.file, kept)
      console.error(
        `The saved records cannot be read (${(error as Error).message}). Starting afresh; the old file is kept as ${kept}`,
      )
      return {}
    }
  }
}
