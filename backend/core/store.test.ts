import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { closeSync, copyFileSync, openSync, readdirSync, statSync, writeFileSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { defineTable, Store } from './store'
import { createDataDir } from '../testing'

interface Note {
  id: number
  owner: number
  text: string
  stars?: number
}

const NOTES = defineTable<Note>('notes')
const note = (text: string, owner = 1) => ({ owner, text })
const textsIn = (store: Store, definition = NOTES) =>
  store
    .open(definition)
    .getAllRecords()
    .map((one) => one.text)

let dataDir: string
beforeEach(() => {
  dataDir = createDataDir()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** Closes a store and opens a new one with the same folder. */
async function reopened(store: Store) {
  await store.close()
  return new Store(dataDir)
}

test('keeps the order in which records were added, also after a restart', async () => {
  let store = new Store(dataDir)
  const notes = store.open(NOTES)
  const [a, b, c] = ['a', 'b', 'c'].map((text) => notes.add(note(text)))
  notes.update(a!.id, { text: 'A' })
  notes.remove(b!.id)
  notes.add(b!)
  notes.remove(c!.id)
  expect(textsIn(store)).toEqual(['A', 'b'])
  store = await reopened(store)
  expect(textsIn(store)).toEqual(['A', 'b'])
  // Waits for the next millisecond, because ids are times. On a disk in memory, this restart takes less than 3 ms.
  await vi.waitUntil(() => Date.now() > Number(c!.id))
  expect(store.open(NOTES).add(note('d')).id).not.toBe(c!.id)
  await store.close()
})

test('where() finds the same records as filter(), in the same order', async () => {
  const store = new Store(dataDir)
  const notes = store.open(NOTES)
  const ids = Array.from({ length: 9 }, (_, i) => notes.add(note(String(i), i % 3)).id)
  const check = () => {
    for (const owner of [0, 1, 2])
      expect(notes.where('owner', owner)).toEqual(notes.filter((one) => one.owner === owner))
  }
  check()
  notes.remove(ids[3]!)
  notes.add(note('new', 0))
  notes.update(ids[0]!, { text: 'other text' })
  check()
  notes.update(ids[4]!, { owner: 0 })
  check()
  notes.update(ids[4]!, { owner: 2 })
  notes.update(ids[8]!, { owner: 0 })
  check()
  await store.close()
})

test('where() finds a record by each item of a list, and by the value that a function returns', async () => {
  const store = new Store(dataDir)
  const posts = store.open(defineTable<{ id: number; likedBy: number[] }>('posts'))
  const ids = [[1, 2], [2], [], [1]].map((likedBy) => posts.add({ likedBy }).id)
  const idsOf = (found: { id: number }[]) => found.map(({ id }) => ids.indexOf(id))
  const count = (one: { likedBy: number[] }) => one.likedBy.length
  expect([idsOf(posts.where('likedBy', 1)), idsOf(posts.where(count, 1))]).toEqual([
    [0, 3],
    [1, 3],
  ])
  posts.update(ids[2]!, { likedBy: [3, 1] })
  posts.update(ids[0]!, { likedBy: [2] })
  expect([idsOf(posts.where('likedBy', 1)), idsOf(posts.where(count, 1))]).toEqual([
    [2, 3],
    [0, 1, 3],
  ])
  await store.close()
})

describe('saved data of an earlier version', () => {
  const first = { id: 1, owner: 1, text: 'first' }
  const second = { id: 2, owner: 1, text: 'second' }
  const third = { id: 3, owner: 1, text: 'third' }

  test('gets new sample records, but keeps removed and changed ones as they are', async () => {
    const before = defineTable<Note>('notes', () => [first, second])
    const after = defineTable<Note>('notes', () => [first, second, third])
    let store = new Store(dataDir)
    store.open(before).remove(1)
    store.open(before).update(2, { text: 'mine' })
    store = await reopened(store)
    expect(textsIn(store, after)).toEqual(['mine', 'third'])
    store = await reopened(store)
    expect(textsIn(store, after)).toEqual(['mine', 'third'])
    await store.close()
  })

  test('gets first values for new fields, also when it comes from the old JSON file', async () => {
    writeFileSync(join(dataDir, 'records.json'), JSON.stringify({ notes: { rows: [first] } }))
    const store = new Store(dataDir)
    const starred = defineTable<Note>('notes', () => [first, second], {
      upgradeSavedRecord: (saved) => ({ stars: 5, ...saved }),
    })
    expect(store.open(starred).getAllRecords()).toEqual([{ ...first, stars: 5 }])
    await store.close()
  })

  test('is complete if the power fails while the old JSON file is imported', async () => {
    writeFileSync(join(dataDir, 'records.json'), JSON.stringify({ notes: { rows: [first] } }))
    const store = new Store(dataDir)
    store.open(NOTES)
    const copiedDataDir = createDataDir()
    for (const name of readdirSync(dataDir)) copyFileSync(join(dataDir, name), join(copiedDataDir, name))
    const next = new Store(copiedDataDir)
    expect(textsIn(next)).toEqual(['first'])
    await Promise.all([store, next].map((one) => one.close()))
  })
})

test('undoes changes that a full disk could not save, and keeps all others', async () => {
  let store = new Store(dataDir)
  const notes = store.open(NOTES)
  const kept = notes.add(note('kept'))
  await store.waitUntilSaved()
  store['database'].exec('PRAGMA max_page_count = 20')

  notes.update(kept.id, { text: 'changed' })
  expect(() => notes.add(note('x'.repeat(200_000)))).toThrow('full')
  expect(() => notes.add(note('after it'))).toThrow('full')
  await expect(store.waitUntilSaved()).rejects.toThrow('full')
  expect(textsIn(store)).toEqual(['kept'])

  notes.add(note('small'))
  await store.waitUntilSaved()
  store = await reopened(store)
  expect(textsIn(store)).toEqual(['kept', 'small'])
  await store.close()
})

test('creates a table again if the disk was full at the first attempt', async () => {
  const store = new Store(dataDir)
  store.open(NOTES)
  store['database'].exec('PRAGMA max_page_count = 20')
  const later = defineTable<Note>('later')
  const call = (text: string) => store.runTransaction(() => store.open(later).add(note(text)))
  expect(() => call('x'.repeat(200_000))).toThrow('full')
  await expect(store.waitUntilSaved()).rejects.toThrow('full')
  call('small')
  await store.waitUntilSaved()
  expect(textsIn(store, later)).toEqual(['small'])
  await store.close()
})

test('undoes all changes of a function that throws an error, but no others', async () => {
  let store = new Store(dataDir)
  const notes = store.open(NOTES)
  const kept = store.runTransaction(() => notes.add(note('kept')))
  const crash = () =>
    store.runTransaction(() => {
      notes.update(kept.id, { text: 'changed' })
      notes.add(note('half'))
      throw new TypeError('crash')
    })
  expect(crash).toThrow('crash')
  store.runTransaction(() => notes.add(note('next')))
  expect(textsIn(store)).toEqual(['kept', 'next'])
  store = await reopened(store)
  expect(textsIn(store)).toEqual(['kept', 'next'])
  await store.close()
})

test("saves other records after one that can't be converted to JSON", async () => {
  const store = new Store(dataDir)
  const notes = store.open(NOTES)
  const loop: { text: string; self?: unknown } = note('loop')
  loop.self = loop
  expect(() => notes.add(loop as unknown as Note)).toThrow()
  notes.add(note('fine'))
  await store.waitUntilSaved()
  expect(textsIn(store)).toEqual(['fine'])
  await store.close()
})

test('reports a picture as unused when no record contains its name any more', async () => {
  const store = new Store(dataDir)
  const unused = vi.spyOn(store, 'onUnusedFiles')
  const notes = store.open(NOTES)
  const picture = `${randomUUID()}.jpg`
  const [first, second] = [notes.add(note(picture)), notes.add(note('without'))]
  notes.update(second.id, { text: `/api/files/${picture}` })
  notes.remove(first.id)
  await store.waitUntilSaved()
  expect(unused).not.toHaveBeenCalled()
  notes.update(second.id, { text: 'without' })
  await store.waitUntilSaved()
  expect(unused).toHaveBeenCalledWith([picture])
  await store.close()
})

test('removes only old records of the user who has too many', async () => {
  const store = new Store(dataDir)
  const logs = store.open(defineTable<Note>('logs', undefined, { maxRecords: 2, limitPer: 'owner' }))
  for (const [text, owner] of [
    ['quiet', 1],
    ['a', 2],
    ['b', 2],
    ['c', 2],
  ] as const)
    logs.add(note(text, owner))
  expect(logs.getAllRecords().map(({ text }) => text)).toEqual(['quiet', 'b', 'c'])
  await store.close()
})

describe('a damaged database file', () => {
  test('loses only the record with an invalid byte', async () => {
    const store = new Store(dataDir)
    for (const text of ['a', 'b', 'c']) store.open(NOTES).add(note(text))
    await store.waitUntilSaved()
    store['database'].exec(`UPDATE notes SET record = CAST(x'7B22FF227D' AS TEXT) WHERE place = 2`)
    const next = await reopened(store)
    expect(textsIn(next)).toEqual(['a', 'c'])
    expect(console.error).toHaveBeenCalledWith('Record 2 of "notes" is damaged and is left out.')
    await next.close()
  })

  test('is replaced by a new file with all readable records, and kept', async () => {
    let store = new Store(dataDir)
    for (let i = 0; i < 1000; i++) store.open(NOTES).add(note(`${i} ${'x'.repeat(500)}`))
    await store.close()
    const file = join(dataDir, 'records.db')
    const handle = openSync(file, 'r+')
    writeSync(handle, Buffer.alloc(8192, 7), 0, 8192, Math.floor(statSync(file).size / 8192) * 4096)
    closeSync(handle)

    store = new Store(dataDir)
    const numbers = textsIn(store).map((text) => parseInt(text))
    expect(numbers.length).toBeGreaterThan(970)
    expect(numbers.length).toBeLessThan(1000)
    expect([numbers[0], numbers.at(-1)]).toEqual([0, 999])
    expect(readdirSync(dataDir).filter((name) => /damaged-\d+$/.test(name))).toHaveLength(1)
    await store.close()
  })

  test('is replaced by an empty one if it is no database at all', async () => {
    writeFileSync(join(dataDir, 'records.db'), 'no database '.repeat(1000))
    const store = new Store(dataDir)
    store.open(NOTES).add(note('new'))
    await store.close()
    expect(readdirSync(dataDir).filter((name) => /damaged-\d+$/.test(name))).toHaveLength(1)
  })
})

test('a change writes only the changed record to the disk', async () => {
  const store = new Store(dataDir)
  const notes = store.open(NOTES)
  for (let i = 0; i < 1000; i++) notes.add(note('x'.repeat(10_000)))
  await store.waitUntilSaved()
  store['database'].exec('PRAGMA wal_checkpoint(TRUNCATE)')
  notes.update(notes.getAllRecords()[500]!.id, { text: 'changed' })
  await store.waitUntilSaved()
  expect(statSync(join(dataDir, 'records.db-wal')).size).toBeLessThan(50_000)
  await store.close()
})

test('exits with an explanation if another process uses the data folder, or if the folder is read-only', async () => {
  const store = new Store(dataDir)
  const start = (folder: string) => () =>
    execFileSync(process.execPath, ['--import', 'tsx', 'backend/main.ts'], {
      env: { ...process.env, DATA_DIR: folder, PORT: '0' },
      stdio: 'pipe',
      encoding: 'utf8',
    })
  expect(start(dataDir)).toThrow(/Another process works with the data in/)
  expect(start(join(dataDir, 'records.db'))).toThrow(/Nothing can be written in/)
  await store.close()
}, 30_000)
