import { isUtf8 } from 'node:buffer'
import { accessSync, constants, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'

/** Part of the name of a damaged database file that was replaced. The time follows it. */
const DAMAGED_MARK = '.damaged-'

/** How long to wait until the previous process has closed the database, in milliseconds. */
const LOCK_TIMEOUT_MS = 3000

/**
 * Opens the SQLite file with all records. Each table has one row for each record, with the record as JSON. Only one
 * process can open the file at a time.
 *
 * If the file is damaged, all readable records are copied to a new file. The damaged one is kept under another name.
 */
export function openDatabase(dataDir: string) {
  mkdirSync(dataDir, { recursive: true })
  accessSync(dataDir, constants.W_OK)
  const file = join(dataDir, 'records.db')
  const database = new Database(file, { timeout: LOCK_TIMEOUT_MS })
  if (isIntact(database)) return database

  const repairedFile = `${file}.new`
  const damagedFile = `${file}${DAMAGED_MARK}${Date.now()}`
  rmSync(repairedFile, { force: true })
  const rescuedCount = copyReadableRecords(database, new Database(repairedFile))
  for (const part of ['', '-wal']) if (existsSync(file + part)) renameSync(file + part, damagedFile + part)
  renameSync(repairedFile, file)
  console.error(`The saved records were damaged. ${rescuedCount} could be read; the old file is kept as ${damagedFile}`)
  return openDatabase(dataDir)
}

/** Whether the folder contains a damaged database file, from which somebody could still restore records by hand. */
export const hasDamagedFile = (dataDir: string) => readdirSync(dataDir).some((name) => name.includes(DAMAGED_MARK))

/**
 * Closes the database and releases its lock. `close()` alone would keep the file locked until all prepared statements
 * are garbage-collected.
 */
export function closeDatabase(database: Database.Database) {
  try {
    database.exec('PRAGMA journal_mode = DELETE; PRAGMA locking_mode = NORMAL; SELECT 1 FROM sqlite_master')
  } catch (error) {
    // No record is lost, because the next start reads the journal.
    console.error('The journal could not be written over:', (error as Error).message)
  }
  database.close()
}

export const hasTable = (database: Database.Database, name: string) =>
  !!database.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(name)

/** Creates a table. `place` is the position of a record in the order in which records were added. */
export const createTable = (database: Database.Database, name: string) =>
  database.exec(`CREATE TABLE "${name}" (place INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, record TEXT NOT NULL)`)

/**
 * Columns that are read as bytes. If a text contained an invalid byte, the database driver would end the whole process.
 */
const COLUMNS_AS_BYTES = 'place, CAST(id AS BLOB) AS id, CAST(record AS BLOB) AS record'

interface Row {
  place: number
  id: ArrayBuffer
  record: ArrayBuffer
}

/** Returns the id and the JSON text of a row, or undefined if they are not valid UTF-8. */
function decodeRow({ id, record }: Row) {
  const [idBytes, recordBytes] = [Buffer.from(id), Buffer.from(record)]
  return isUtf8(idBytes) && isUtf8(recordBytes) ? { id: String(idBytes), record: String(recordBytes) } : undefined
}

/**
 * Returns a generator function that reads all records of a table, in the order in which they were added. It skips
 * damaged records, leaves them in the file, and calls `onDamagedRecord` for each.
 */
export function createTableReader(database: Database.Database, name: string, onDamagedRecord: () => void) {
  const selectAll = database.prepare(`SELECT ${COLUMNS_AS_BYTES} FROM "${name}" ORDER BY place`)
  return function* (): Generator<{ id: string; record: unknown; text: string }> {
    for (const row of selectAll.iterate() as Iterable<Row>) {
      try {
        const { id, record } = decodeRow(row)!
        yield { id, record: JSON.parse(record), text: record }
      } catch {
        console.error(`Record ${row.place} of "${name}" is damaged and is left out.`)
        onDamagedRecord()
      }
    }
  }
}

/** Locks the database for this process. `FULL` makes every commit wait until the data is on the disk. */
function lockDatabase(database: Database.Database) {
  database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL')
}

/** Locks the database and checks it. Returns false if the file is damaged or no database. */
function isIntact(database: Database.Database) {
  try {
    lockDatabase(database)
    const result = database.prepare('PRAGMA quick_check(1)').get() as { quick_check: string }
    return result.quick_check === 'ok'
  } catch (error) {
    const { code } = error as { code?: string }
    if (code === 'SQLITE_NOTADB' || code === 'SQLITE_CORRUPT') return false
    throw error
  }
}

/** After this many read errors in a row, the rest of a table is given up. */
const MAX_READ_ERRORS = 10_000

/** Copies all readable records from a damaged database into a new one. Returns their number. */
function copyReadableRecords(source: Database.Database, target: Database.Database) {
  let copiedCount = 0
  target.exec('BEGIN')
  for (const name of getTableNames(source)) {
    createTable(target, name)
    const insert = target.prepare(`INSERT OR IGNORE INTO "${name}" VALUES (?, ?, ?)`)
    const prepareNextRowQuery = () =>
      source.prepare(`SELECT ${COLUMNS_AS_BYTES} FROM "${name}" WHERE place >= ? ORDER BY place LIMIT 1`)
    let select = prepareNextRowQuery()
    for (let place = 1, errorCount = 0; errorCount < MAX_READ_ERRORS; place++) {
      let row: Row | undefined
      try {
        row = select.get(place) as Row | undefined
      } catch {
        errorCount++
        // A prepared statement that has failed once always fails, so this creates a new one.
        select = prepareNextRowQuery()
        continue
      }
      if (!row) break
      errorCount = 0
      place = row.place
      const values = decodeRow(row)
      if (values) copiedCount += insert.run(place, values.id, values.record).changes
    }
  }
  target.exec('COMMIT')
  return copiedCount
}

/** Returns the names of all tables, or none if the list of tables is damaged. */
function getTableNames(database: Database.Database) {
  try {
    const tables = database.prepare(`SELECT name FROM sqlite_master WHERE type = 'table'`).all()
    return (tables as { name: string }[]).map(({ name }) => name)
  } catch {
    return []
  }
}

/** Reads the records of the first versions, which were in one JSON file. The file is not removed. */
export function readLegacyRecords(dataDir: string): Record<string, { rows: { id: string | number }[] }> {
  const file = join(dataDir, 'records.json')
  try {
    return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  } catch (error) {
    console.error(`${file} cannot be read and is left out: ${(error as Error).message}`)
    return {}
  }
}
