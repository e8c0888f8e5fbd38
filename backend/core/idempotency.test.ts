import Fastify from 'fastify'
import { expect, test, vi } from 'vitest'
import { createDataDir } from '../testing'
import { refuse } from './routes'
import { handleIdempotencyKeys } from './idempotency'
import { defineTable, Store } from './store'

const NOTES = defineTable<{ id: number; text: string }>('notes')

test('runs a repeated request once, and runs it again if its changes could not be saved', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const store = new Store(createDataDir())
  const notes = store.open(NOTES)
  const site = Fastify()
  handleIdempotencyKeys(site, store)
  site.post<{ Body: { size: number } }>('/notes', async ({ body }) => {
    const { id } = notes.add({ text: 'x'.repeat(body.size) })
    return body.size ? { id } : refuse(400, 'empty')
  })
  const add = async (key: string, size: number, remoteAddress = '10.0.0.1') => {
    const call = { method: 'POST', url: '/notes', headers: { 'idempotency-key': key }, remoteAddress } as const
    const { statusCode, body } = await site.inject({ ...call, payload: { size } })
    return [statusCode, body]
  }

  expect(await add('a', 10)).toEqual(await add('a', 10))
  expect(await add('refused', 0)).toEqual(await add('refused', 0))
  expect(notes.getAllRecords()).toHaveLength(2)

  const database = store['database']
  const write = database.exec.bind(database)
  vi.spyOn(database, 'exec').mockImplementation((sql) => {
    if (sql === 'COMMIT') throw new Error('disk is full')
    return write(sql)
  })
  const both = await Promise.all([add('b', 10), add('b', 10)])
  expect([...both, await add('b', 10)].map(([status]) => status)).toEqual([500, 500, 500])
  vi.mocked(database.exec).mockRestore()
  expect((await add('b', 10))[0]).toBe(200)
  expect(notes.getAllRecords()).toHaveLength(3)

  // A client that sends many requests loses only its own oldest results.
  const stranger = '10.0.0.2'
  const first = await add('0', 1, stranger)
  for (let key = 1; key <= 100; key++) await add(String(key), 1, stranger)
  await add('100', 1, stranger)
  await add('a', 10)
  expect(notes.getAllRecords()).toHaveLength(104)
  expect(await add('0', 1, stranger)).not.toEqual(first)
  await store.close()
})
