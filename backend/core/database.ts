import { isUtf8 } from 'node:buffer'
import { accessSync, constants, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'

/** In the name of a file that was repaired, followed by the time. */
const DAMAGED = '.damaged-'

/** How long a new process waits for the one before it to finish, in ms. */
const PATIENCE = 3000

/**
 * The file that holds all records: a table for each kind, in it each record as JSON in the order of adding.
 * Only one process at a time can have it open.
 */
export function openDatabase(dataDir: string) {
  mkdirSync(dataDir, { recursive: true })
  accessSync(dataDir, constants.W_OK)
  const file = join(dataDir, 'records.db')
  const database = new Database(file, { timeout: PATIENCE })
  if (isSound(database)) return database

  const repaired = `${file}.new`
  const kept = `${file}${DAMAGED}${Date.now()}`
  rmSync(repaired, { force: true })
  const rescued = rescue(database, new Database(repaired))
  for (const part of ['', '-wal']) if (existsSync(file + part)) renameSync(file + part, kept + part)
  renameSync(repaired, file)
  console.error(`The saved records were damaged. ${rescued} could be read; the old file is kept as ${kept}`)
  return openDatabase(dataDir)
}

/** Whether a damaged file was put aside here, from which somebody could still rescue records by hand. */
export const hasDamagedFile = (dataDir: string) => readdirSync(dataDir).some((name) => name.includes(DAMAGED))

/** Closing alone would leave the file locked until the last prepared statement is garbage-collected. */
export function closeDatabase(database: Database.Database) {
  try {
    database.exec('PRAGMA journal_mode = DELETE; PRAGMA locking_mode = NORMAL; SELECT 1 FROM sqlite_master')
  } catch (error) {
    // Nothing is lost: the next start reads the journal.
    console.error('The journal could not be written over:', (error as Error).message)
  }
  database.close()
}

export const hasTable = (database: Database.Database, name: string) =>
  !!database.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(name)

export const createTable = (database: Database.Database, name: string) =>
  database.exec(`CREATE TABLE "${name}" (place INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, record TEXT NOT NULL)`)

/** Read as bytes: for a text with one broken byte in it the driver would end the whole process. */
const AS_BYTES = 'place, CAST(id AS BLOB) AS id, CAST(record AS BLOB) AS record'

interface Row {
  place: number
  id: ArrayBuffer
  record: ArrayBuffer
}

function textsOf({ id, record }: Row) {
  const [idBytes, recordBytes] = [Buffer.from(id), Buffer.from(record)]
  return isUtf8(idBytes) && isUtf8(recordBytes) ? { id: String(idBytes), record: String(recordBytes) } : undefined
}

/**
 * Reads a table in the order of adding. A record that was garbled on the disk is left out, and stays where it is;
 * `noteLoss` hears of it.
 */
export function readerOf(database: Database.Database, name: string, noteLoss: () => void) {
  const all = database.prepare(`SELECT ${AS_BYTES} FROM "${name}" ORDER BY place`)
  return function* (): Generator<{ id: string; record: unknown; text: string }> {
    for (const row of all.iterate() as Iterable<Row>) {
      try {
        const { id, record } = textsOf(row)!
        yield { id, record: JSON.parse(record), text: record }
      } catch {
        console.error(`Record ${row.place} of "${name}" is damaged and is left out.`)
        noteLoss()
      }
    }
  }
}

function claim(database: Database.Database) {
  database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL')
}

function isSound(database: Database.Database) {
  try {
    claim(database)
    const answer = database.prepare('PRAGMA quick_check(1)').get() as { quick_check: string }
    return answer.quick_check === 'ok'
  } catch (error) {
    const { code } = error as { code?: string }
    if (code === 'SQLITE_NOTADB' || code === 'SQLITE_CORRUPT') return false
    throw error
  }
}

/** After so many unreadable records in a row the search for more ends. */
const HOPELESS = 10_000

/** Copies what is readable. Returns the number of records. */
function rescue(damaged: Database.Database, fresh: Database.Database) {
  let rescued = 0
  fresh.exec('BEGIN')
  for (const name of tablesOf(damaged)) {
    createTable(fresh, name)
    const put = fresh.prepare(`INSERT OR IGNORE INTO "${name}" VALUES (?, ?, ?)`)
    const find = () => damaged.prepare(`SELECT ${AS_BYTES} FROM "${name}" WHERE place >= ? ORDER BY place LIMIT 1`)
    let next = find()
    for (let place = 1, misses = 0; misses < HOPELESS; place++) {
      let row: Row | undefined
      try {
        row = next.get(place) as Row | undefined
      } catch {
        misses++
        // A statement that has failed once fails for ever.
        next = find()
        continue
      }
      if (!row) break
      misses = 0
      place = row.place
      const texts = textsOf(row)
      if (texts) rescued += put.run(place, texts.id, texts.record).changes
    }
  }
  fresh.exec('COMMIT')
  return rescued
}

function tablesOf(damaged: Database.Database) {
  try {
    const tables = damaged.prepare(`SELECT name FROM sqlite_master WHERE type = 'table'`).all()
    return (tables as { name: string }[]).map(({ name }) => name)
  } catch {
    return []
  }
}

/** The first versions kept everything in one JSON file. It stays where it is. */
export function firstVersionsRecords(dataDir: string): Record<string, { rows: { id: string | number }[] }> {
  const file = join(dataDir, 'records.json')
  try {
    return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  } catch (error) {
    console.error(`${file} cannot be read and is left out: ${(error as Error).message}`)
    return {}
  }
}
