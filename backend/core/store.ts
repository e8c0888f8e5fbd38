import { setImmediate } from 'node:timers/promises'
import type Database from 'libsql'
import { Refusal } from './routes'
import { FileReferences } from './file-references'
import { RecordIndex, type IndexKey } from './record-index'
import {
  closeDatabase,
  createTable,
  readLegacyRecords,
  hasDamagedFile,
  hasTable,
  openDatabase,
  createTableReader,
} from './database'

export type Id = string | number

/** Describes a table: its name, its sample records and its options. */
export interface TableDefinition<T extends { id: Id }> {
  name: string
  createSampleRecords: () => T[]
  /** False for records that are kept only in memory, until the process ends. */
  saved: boolean
  /** Maximum number of records. A new record replaces the oldest one. */
  maxRecords: number
  /**
   * A field such as the owner. The maximum number then applies to each value of this field, so that a user with many
   * records doesn't replace those of others.
   */
  limitPer?: keyof T
  /** Updates a record that an earlier version has saved, for example with a first value for a new field. */
  upgradeSavedRecord: (saved: T) => T
}

/** Defines a table. `sample` returns its sample records, which are added at the first start. */
export function defineTable<T extends { id: Id }>(
  name: string,
  sample: () => T[] = () => [],
  options: Partial<TableDefinition<T>> = {},
): TableDefinition<T> {
  return {
    name,
    createSampleRecords: sample,
    saved: true,
    maxRecords: Infinity,
    upgradeSavedRecord: (row) => row,
    ...options,
  }
}

/** Saves the records of one table on the disk. */
interface TableStorage {
  readRecords(): Iterable<{ id: string; record: unknown }>
  addRecord(id: string, recordJson: string): void
  updateRecord(id: string, recordJson: string): void
  removeRecord(id: string): void
  removeAllRecords(): void
}

/** Saved in place of a sample record that a user has removed, so that it is not added again at the next start. */
const REMOVED_SAMPLE = 'null'

/**
 * The records of one table in memory, in the order in which they were added. `update` replaces a record by a new object
 * and never changes the old one, so it is safe to keep a record as a snapshot.
 */
export class Table<T extends { id: Id }> {
  private readonly rows = new Map<string, Readonly<T>>()
  /** The position of each record in the order in which they were added, by id. */
  private readonly positions = new Map<string, number>()
  /** One index for each field or function that was passed to `where`. */
  private readonly indexes = new Map<IndexKey<T>, RecordIndex<T>>()
  private lastId = 0
  private lastPosition = 0

  constructor(
    readonly definition: TableDefinition<T>,
    private readonly storage?: TableStorage,
  ) {
    const savedIds = this.loadRecords()
    for (const row of definition.createSampleRecords()) if (!savedIds.has(String(row.id))) this.add(row)
  }

  /** Finds a record by its id. Ids are compared as text, because requests contain some as text and some as numbers. */
  get(id: Id | null | undefined) {
    return this.rows.get(String(id))
  }

  getAllRecords() {
    return [...this.rows.values()]
  }

  /** Checks every record. In large tables, `where` is faster. */
  filter(test: (row: Readonly<T>) => boolean) {
    return this.getAllRecords().filter(test)
  }

  find(test: (row: Readonly<T>) => boolean) {
    for (const row of this.rows.values()) if (test(row)) return row
    return undefined
  }

  /**
   * Returns the records in which a field has this value, or a list that contains it. Uses an index, so it is fast in
   * large tables too. Values are compared as text.
   */
  where(key: IndexKey<T>, value: unknown) {
    let index = this.indexes.get(key)
    if (!index) {
      this.indexes.set(key, (index = new RecordIndex(key, (id) => this.positions.get(id)!)))
      for (const [id, row] of this.rows) index.setRecord(id, row)
    }
    return index.getRecordsWithValue(String(value))
  }

  /** Adds a record. If it has no id, it gets the current time as its id. Sample records have smaller ids. */
  add(row: Omit<T, 'id'> & { id?: T['id'] }): Readonly<T> {
    const added = { ...row, id: row.id ?? Math.max(this.lastId + 1, Date.now()) } as T
    const id = String(added.id)
    this.storage?.addRecord(id, JSON.stringify(added))
    this.removeRow(id)
    this.setRow(added)
    const { maxRecords, limitPer } = this.definition
    if (limitPer) for (const { id } of this.where(limitPer, added[limitPer]).slice(0, -maxRecords)) this.remove(id)
    else if (this.rows.size > maxRecords) this.remove(this.rows.keys().next().value!)
    return added
  }

  /** Changes some fields of a record and returns the new version. */
  update(id: Id, changes: Partial<Omit<T, 'id'>>): Readonly<T> {
    const row = this.get(id)
    if (!row) throw new Error(`${this.definition.name}: no record ${id}`)
    const updated = { ...row, ...changes }
    this.storage?.updateRecord(String(id), JSON.stringify(updated))
    this.setRow(updated)
    return updated
  }

  /** Removes a record. Returns false if there is none with this id. */
  remove(id: Id) {
    if (!this.get(id)) return false
    this.storage?.removeRecord(String(id))
    this.removeRow(String(id))
    return true
  }

  /** Removes records that pass the test, beginning with the oldest. Stops at the first that doesn't pass. */
  removeOldest(test: (row: Readonly<T>) => boolean) {
    for (const row of this.rows.values()) {
      if (!test(row)) break
      this.remove(row.id)
    }
  }

  /** Removes all records and adds the sample records again. */
  resetToSampleRecords() {
    this.storage?.removeAllRecords()
    this.rows.clear()
    this.positions.clear()
    this.indexes.clear()
    for (const row of this.definition.createSampleRecords()) this.add(row)
  }

  /** Loads all records from the disk. Returns their ids, and those of sample records that users have removed. */
  loadRecords() {
    this.rows.clear()
    this.positions.clear()
    this.indexes.clear()
    const savedIds = new Set<string>()
    for (const { id, record } of this.storage?.readRecords() ?? []) {
      savedIds.add(id)
      if (record !== null) this.setRow(this.definition.upgradeSavedRecord(record as T))
    }
    return savedIds
  }

  private setRow(row: Readonly<T>) {
    const id = String(row.id)
    const previousRow = this.rows.get(id)
    if (!previousRow) this.positions.set(id, ++this.lastPosition)
    this.rows.set(id, row)
    if (typeof row.id === 'number') this.lastId = Math.max(this.lastId, row.id)
    for (const index of this.indexes.values()) index.setRecord(id, row, previousRow)
  }

  private removeRow(id: string) {
    const row = this.rows.get(id)
    if (!row) return
    this.rows.delete(id)
    this.positions.delete(id)
    for (const index of this.indexes.values()) index.removeRecord(id, row)
  }
}

/**
 * Keeps all tables in memory and saves changes in an SQLite database. All changes in one turn of the event loop are
 * saved together in one transaction. If that fails, they are undone in memory too.
 */
export class Store {
  private readonly database: Database.Database
  private readonly tables = new Map<string, Table<never>>()
  /** Names of the tables with changes that are not on the disk yet. */
  private readonly changedTables = new Set<string>()
  /** Names of the tables that the current call of `runTransaction` has changed. */
  private changedByTransaction?: Set<string>
  /** Resolves when the current changes are on the disk. */
  private pendingSave?: Promise<void>
  private saveError: unknown
  private legacyRecords?: ReturnType<typeof readLegacyRecords>
  private readonly fileReferences = new FileReferences()
  /** Is called with the names of uploaded files that are no longer in any record, after that change was saved. */
  onUnusedFiles = (_names: string[]) => {}

  /** True if records were lost because the database file was damaged. */
  hasLostRecords: boolean

  constructor(private readonly dataDir: string) {
    this.database = openDatabase(dataDir)
    this.hasLostRecords = hasDamagedFile(dataDir)
  }

  /** Returns the table for a definition. There is only one for each name. */
  open<T extends { id: Id }>(definition: TableDefinition<T>): Table<T> {
    const existingTable = this.tables.get(definition.name) as Table<T> | undefined
    if (existingTable) return existingTable
    const table = new Table(definition, definition.saved ? this.createTableStorage(definition) : undefined)
    this.tables.set(definition.name, table as unknown as Table<never>)
    return table
  }

  /** Resolves when all changes so far are on the disk. Rejects if they could not be saved and were undone. */
  waitUntilSaved() {
    return this.pendingSave ?? Promise.resolve()
  }

  /** Runs a function and undoes all its changes if it throws an error. Changes before a `Refusal` are kept. */
  runTransaction<T>(work: () => T): T {
    const changedTables = (this.changedByTransaction = new Set<string>())
    try {
      return work()
    } catch (error) {
      if (changedTables.size && !this.saveError && !(error instanceof Refusal)) {
        this.database.exec('ROLLBACK TO call')
        this.reloadTables(changedTables)
      }
      throw error
    } finally {
      if (changedTables.size && !this.saveError) this.database.exec('RELEASE call')
      this.changedByTransaction = undefined
    }
  }

  /** Removes all records that contain this user's id in the field `owner`, `userId` or `by`. */
  removeUserRecords(userId: Id) {
    for (const table of this.tables.values() as Iterable<Table<{ id: Id; owner?: Id; userId?: Id; by?: Id }>>) {
      const userRecords = table.filter(({ owner, userId: user, by }) => [owner, user, by].includes(userId))
      for (const { id } of userRecords) table.remove(id)
    }
  }

  /** Whether any record contains the name of this uploaded file. */
  isFileReferenced(name: string) {
    return this.fileReferences.isReferenced(name)
  }

  /** Removes those of the given files that are in no record, after the next change is saved. */
  removeFilesIfUnused(names: string[]) {
    for (const name of names) this.fileReferences.scheduleFileCheck(name)
  }

  /** Resets all tables to the sample records. */
  resetAllTables() {
    for (const table of this.tables.values()) table.resetToSampleRecords()
  }

  async close() {
    await this.waitUntilSaved().catch(() => {})
    closeDatabase(this.database)
  }

  /** Creates the database table, if it doesn't exist, and returns the object that reads and writes it. */
  private createTableStorage({
    name,
    createSampleRecords,
  }: Pick<TableDefinition<{ id: Id }>, 'name' | 'createSampleRecords'>): TableStorage {
    const isNew = !hasTable(this.database, name)
    if (isNew) {
      this.markTableChanged(name)
      createTable(this.database, name)
    }
    const samples = new Set(createSampleRecords().map(({ id }) => String(id)))
    const prepare = (sql: string) => this.database.prepare(sql)
    const add = prepare(`INSERT OR REPLACE INTO "${name}" (id, record) VALUES (?, ?)`)
    const update = prepare(`UPDATE "${name}" SET record = ? WHERE id = ?`)
    const remove = prepare(`DELETE FROM "${name}" WHERE id = ?`)
    const clear = prepare(`DELETE FROM "${name}"`)
    const write = (statement: Database.Statement, ...values: string[]) => this.write(name, statement, values)
    const files = this.fileReferences
    const readAll = createTableReader(this.database, name, () => (this.hasLostRecords = true))
    if (isNew) {
      const { rows } = (this.legacyRecords ??= readLegacyRecords(this.dataDir))[name] ?? { rows: [] }
      if (rows.length) for (const id of samples) write(add, id, REMOVED_SAMPLE)
      for (const row of rows) write(add, String(row.id), JSON.stringify(row))
      // Saves the new table and its first records immediately, so that the backend doesn't start when the disk is full.
      // They are saved together, because after a power cut in between the table would stay empty for ever. Within
      // `runTransaction` they are saved later, with the other changes.
      if (!this.changedByTransaction) this.database.exec('COMMIT; BEGIN')
    }
    return {
      *readRecords() {
        files.removeReferencesOfTable(name)
        for (const { text, ...row } of readAll()) {
          files.updateReferences(name, row.id, text)
          yield row
        }
      },
      addRecord(id, recordJson) {
        write(add, id, recordJson)
        files.updateReferences(name, id, recordJson)
      },
      updateRecord(id, recordJson) {
        write(update, recordJson, id)
        files.updateReferences(name, id, recordJson)
      },
      removeRecord(id) {
        if (samples.has(id)) write(update, REMOVED_SAMPLE, id)
        else write(remove, id)
        files.updateReferences(name, id, null)
      },
      removeAllRecords() {
        write(clear)
        files.removeReferencesOfTable(name)
      },
    }
  }

  /** Starts a database transaction, which is saved at the end of this turn of the event loop. */
  private beginTransaction() {
    if (this.pendingSave) return
    this.database.exec('BEGIN')
    this.pendingSave = setImmediate().then(() => this.save())
    this.pendingSave.catch((error) => console.error('Saving failed:', error.message))
  }

  private markTableChanged(name: string) {
    this.beginTransaction()
    if (this.changedByTransaction?.size === 0) this.database.exec('SAVEPOINT call')
    this.changedByTransaction?.add(name)
    this.changedTables.add(name)
  }

  /**
   * Loads the given tables from the disk again, to undo changes in memory. A table that is not on the disk is
   * forgotten. It will be created when it is opened again.
   */
  private reloadTables(names: Set<string>) {
    for (const name of names) {
      if (hasTable(this.database, name)) this.tables.get(name)?.loadRecords()
      else this.tables.delete(name)
    }
  }

  private write(tableName: string, statement: Database.Statement, values: string[]) {
    if (this.saveError) throw this.saveError
    this.markTableChanged(tableName)
    try {
      statement.run(...values)
    } catch (error) {
      this.saveError = error
      throw error
    }
  }

  /** Saves the current changes, or undoes them if that fails. */
  private save() {
    try {
      if (this.saveError) throw this.saveError
      this.database.exec('COMMIT')
    } catch (error) {
      if (this.database.inTransaction) this.database.exec('ROLLBACK')
      this.reloadTables(this.changedTables)
      throw error
    } finally {
      this.pendingSave = this.saveError = undefined
      this.changedTables.clear()
    }
    const unused = this.fileReferences.findUnusedFiles()
    if (unused.length) this.onUnusedFiles(unused)
  }
}
