import { setImmediate } from 'node:timers/promises'
import type Database from 'libsql'
import { Refusal } from './area'
import { FileUse } from './file-use'
import { Groups, type Key } from './groups'
import {
  closeDatabase,
  createTable,
  firstVersionsRecords,
  hasDamagedFile,
  hasTable,
  openDatabase,
  readerOf,
} from './database'

export type Id = string | number

/** One kind of record: where it is kept and the sample content it starts with. */
export interface TableDefinition<T extends { id: Id }> {
  name: string
  sample: () => T[]
  /** False for what may go when the process ends. */
  saved: boolean
  /** Oldest records beyond this number are dropped. */
  keep: number
  /** A field, such as the owner: `keep` then holds for each of its values, and nobody's records crowd out another's. */
  keepBy?: keyof T
  /** Brings a record that an earlier version saved up to date, for example with a first value for a new field. */
  upgrade: (saved: T) => T
}

export function defineTable<T extends { id: Id }>(
  name: string,
  sample: () => T[] = () => [],
  { saved = true, keep = Infinity, keepBy, upgrade = (row: T) => row }: Partial<TableDefinition<T>> = {},
): TableDefinition<T> {
  return { name, sample, saved, keep, keepBy, upgrade }
}

/** Where a table's records are saved. */
interface Shelf {
  read(): Iterable<{ id: string; record: unknown }>
  add(id: string, record: string): void
  update(id: string, record: string): void
  remove(id: string): void
  clear(): void
}

/** Stands in place of a sample record that was removed, so that it does not come back with the next start. */
const REMOVED = 'null'

/**
 * The records of one kind, in the order in which they were added. A record is never changed in place:
 * `update` puts a new one, so whoever holds an old one holds a snapshot.
 */
export class Table<T extends { id: Id }> {
  private readonly rows = new Map<string, Readonly<T>>()
  /** When each was added, compared with the others. */
  private readonly places = new Map<string, number>()
  /** What was asked for with `where`. */
  private readonly groups = new Map<Key<T>, Groups<T>>()
  private lastId = 0
  private lastPlace = 0

  constructor(
    readonly definition: TableDefinition<T>,
    private readonly shelf?: Shelf,
  ) {
    const known = this.load()
    for (const row of definition.sample()) if (!known.has(String(row.id))) this.add(row)
  }

  /** Ids are compared as text: calls carry them as text or as numbers. */
  get(id: Id | null | undefined) {
    return this.rows.get(String(id))
  }

  all() {
    return [...this.rows.values()]
  }

  /** Looks at every record; `where` does not. */
  filter(test: (row: Readonly<T>) => boolean) {
    return this.all().filter(test)
  }

  find(test: (row: Readonly<T>) => boolean) {
    for (const row of this.rows.values()) if (test(row)) return row
    return undefined
  }

  /**
   * The records whose field has this value, or one of its values, quickly however many others there are. Compares as
   * text.
   */
  where(key: Key<T>, value: unknown) {
    let groups = this.groups.get(key)
    if (!groups) {
      this.groups.set(key, (groups = new Groups(key, (id) => this.places.get(id)!)))
      for (const [id, row] of this.rows) groups.put(id, row)
    }
    return groups.get(String(value))
  }

  /** Without an id the record gets a number: the time, which sample content never uses. */
  add(row: Omit<T, 'id'> & { id?: T['id'] }): Readonly<T> {
    const added = { ...row, id: row.id ?? Math.max(this.lastId + 1, Date.now()) } as T
    const id = String(added.id)
    this.shelf?.add(id, JSON.stringify(added))
    this.drop(id)
    this.put(added)
    const { keep, keepBy } = this.definition
    if (keepBy) for (const { id } of this.where(keepBy, added[keepBy]).slice(0, -keep)) this.remove(id)
    else if (this.rows.size > keep) this.remove(this.rows.keys().next().value!)
    return added
  }

  update(id: Id, changes: Partial<Omit<T, 'id'>>): Readonly<T> {
    const row = this.get(id)
    if (!row) throw new Error(`${this.definition.name}: no record ${id}`)
    const updated = { ...row, ...changes }
    this.shelf?.update(String(id), JSON.stringify(updated))
    this.put(updated)
    return updated
  }

  remove(id: Id) {
    if (!this.get(id)) return false
    this.shelf?.remove(String(id))
    this.drop(String(id))
    return true
  }

  /** Removes records from the oldest on, up to the first that fails the test. */
  removeOldest(test: (row: Readonly<T>) => boolean) {
    for (const row of this.rows.values()) {
      if (!test(row)) break
      this.remove(row.id)
    }
  }

  /** Back to the sample content. */
  reset() {
    this.shelf?.clear()
    this.rows.clear()
    this.places.clear()
    this.groups.clear()
    for (const row of this.definition.sample()) this.add(row)
  }

  /** Takes what is saved. Returns the ids that were found there, those of removed sample records too. */
  load() {
    this.rows.clear()
    this.places.clear()
    this.groups.clear()
    const known = new Set<string>()
    for (const { id, record } of this.shelf?.read() ?? []) {
      known.add(id)
      if (record !== null) this.put(this.definition.upgrade(record as T))
    }
    return known
  }

  private put(row: Readonly<T>) {
    const id = String(row.id)
    const old = this.rows.get(id)
    if (!old) this.places.set(id, ++this.lastPlace)
    this.rows.set(id, row)
    if (typeof row.id === 'number') this.lastId = Math.max(this.lastId, row.id)
    for (const groups of this.groups.values()) groups.put(id, row, old)
  }

  private drop(id: string) {
    const row = this.rows.get(id)
    if (!row) return
    this.rows.delete(id)
    this.places.delete(id)
    for (const groups of this.groups.values()) groups.drop(id, row)
  }
}

/**
 * All records: in memory, where they are read, and in a database. What is changed in one turn of the event loop is
 * saved together when it ends: all of it, or none, and then memory forgets it too.
 */
export class Store {
  private readonly database: Database.Database
  private readonly tables = new Map<string, Table<never>>()
  private readonly changed = new Set<string>()
  private changedByCall?: Set<string>
  private saving?: Promise<void>
  private failure: unknown
  private earlier?: ReturnType<typeof firstVersionsRecords>
  private readonly fileUse = new FileUse()
  /** Hears of uploaded files that no record names any longer, once that is saved. */
  onUnusedFiles = (_names: string[]) => {}

  /** Whether a damaged disk has taken records. */
  hasLosses: boolean

  constructor(private readonly dataDir: string) {
    this.database = openDatabase(dataDir)
    this.hasLosses = hasDamagedFile(dataDir)
  }

  /** The table of a definition; every caller gets the same one. */
  open<T extends { id: Id }>(definition: TableDefinition<T>): Table<T> {
    const known = this.tables.get(definition.name) as Table<T> | undefined
    if (known) return known
    const table = new Table(definition, definition.saved ? this.shelfOf(definition) : undefined)
    this.tables.set(definition.name, table as unknown as Table<never>)
    return table
  }

  /** Resolves once every change made so far is on disk, and rejects when it could not be saved and is undone. */
  saved() {
    return this.saving ?? Promise.resolve()
  }

  /** Runs one call. When it crashes halfway, nothing that it has changed stays; a refusal is no crash. */
  run<T>(call: () => T): T {
    const changed = (this.changedByCall = new Set<string>())
    try {
      return call()
    } catch (error) {
      if (changed.size && !this.failure && !(error instanceof Refusal)) {
        this.database.exec('ROLLBACK TO call')
        this.forgetChanges(changed)
      }
      throw error
    } finally {
      if (changed.size && !this.failure) this.database.exec('RELEASE call')
      this.changedByCall = undefined
    }
  }

  /** Removes every record that names this user as its `owner` or `userId`, or tells a deed `by` them. */
  forget(userId: Id) {
    for (const table of this.tables.values() as Iterable<Table<{ id: Id; owner?: Id; userId?: Id; by?: Id }>>) {
      const theirs = table.filter(({ owner, userId: user, by }) => [owner, user, by].includes(userId))
      for (const { id } of theirs) table.remove(id)
    }
  }

  /** Whether any record names an uploaded file. */
  namesFile(name: string) {
    return this.fileUse.isNamed(name)
  }

  /** Files that go with the next change unless a record names them. */
  doubtFiles(names: string[]) {
    for (const name of names) this.fileUse.doubt(name)
  }

  /** Back to the sample content. */
  reset() {
    for (const table of this.tables.values()) table.reset()
  }

  async close() {
    await this.saved().catch(() => {})
    closeDatabase(this.database)
  }

  private shelfOf({ name, sample }: Pick<TableDefinition<{ id: Id }>, 'name' | 'sample'>): Shelf {
    const isNew = !hasTable(this.database, name)
    if (isNew) {
      this.noteChange(name)
      createTable(this.database, name)
    }
    const samples = new Set(sample().map(({ id }) => String(id)))
    const prepare = (sql: string) => this.database.prepare(sql)
    const add = prepare(`INSERT OR REPLACE INTO "${name}" (id, record) VALUES (?, ?)`)
    const update = prepare(`UPDATE "${name}" SET record = ? WHERE id = ?`)
    const remove = prepare(`DELETE FROM "${name}" WHERE id = ?`)
    const clear = prepare(`DELETE FROM "${name}"`)
    const write = (statement: Database.Statement, ...values: string[]) => this.write(name, statement, values)
    const files = this.fileUse
    const readAll = readerOf(this.database, name, () => (this.hasLosses = true))
    if (isNew) {
      const { rows } = (this.earlier ??= firstVersionsRecords(this.dataDir))[name] ?? { rows: [] }
      if (rows.length) for (const id of samples) write(add, id, REMOVED)
      for (const row of rows) write(add, String(row.id), JSON.stringify(row))
      // A new table is saved together with its records: a power cut in between would leave it empty for good. And at
      // once, so that a start on a full disk fails. Opened by a call, it is saved with the rest of that call.
      if (!this.changedByCall) this.database.exec('COMMIT; BEGIN')
    }
    return {
      *read() {
        files.forgetTable(name)
        for (const { text, ...row } of readAll()) {
          files.note(name, row.id, text)
          yield row
        }
      },
      add(id, record) {
        write(add, id, record)
        files.note(name, id, record)
      },
      update(id, record) {
        write(update, record, id)
        files.note(name, id, record)
      },
      remove(id) {
        if (samples.has(id)) write(update, REMOVED, id)
        else write(remove, id)
        files.note(name, id, null)
      },
      clear() {
        write(clear)
        files.forgetTable(name)
      },
    }
  }

  private begin() {
    if (this.saving) return
    this.database.exec('BEGIN')
    this.saving = setImmediate().then(() => this.save())
    this.saving.catch((error) => console.error('Saving failed:', error.message))
  }

  private noteChange(name: string) {
    this.begin()
    if (this.changedByCall?.size === 0) this.database.exec('SAVEPOINT call')
    this.changedByCall?.add(name)
    this.changed.add(name)
  }

  /** Goes back to what is saved. A table that came with these changes is made again by whoever opens it next. */
  private forgetChanges(names: Set<string>) {
    for (const name of names) {
      if (hasTable(this.database, name)) this.tables.get(name)?.load()
      else this.tables.delete(name)
    }
  }

  private write(name: string, statement: Database.Statement, values: string[]) {
    if (this.failure) throw this.failure
    this.noteChange(name)
    try {
      statement.run(...values)
    } catch (error) {
      this.failure = error
      throw error
    }
  }

  private save() {
    try {
      if (this.failure) throw this.failure
      this.database.exec('COMMIT')
    } catch (error) {
      if (this.database.inTransaction) this.database.exec('ROLLBACK')
      this.forgetChanges(this.changed)
      throw error
    } finally {
      this.saving = this.failure = undefined
      this.changed.clear()
    }
    const unused = this.fileUse.takeUnused()
    if (unused.length) this.onUnusedFiles(unused)
  }
}
