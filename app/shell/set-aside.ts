import { done, shelfOf } from './shelf'

/**
 * Chosen files of a browser that has no worker to answer for them: on its first start, and always without https. Their
 * addresses end with the app, so each file is known by all that it has had.
 */
interface Kept {
  file: Blob
  paths: string[]
}

const openShelf = shelfOf('files', (database) =>
  database.createObjectStore('files', { autoIncrement: true }).createIndex('paths', 'paths', { multiEntry: true }),
)

/** Present addresses, by the files' keys. */
const present = new Map<IDBValidKey, string>()

export async function setAside(path: string, file: Blob): Promise<void> {
  present.set(await done((await openShelf('readwrite')).add({ file, paths: [path] } satisfies Kept)), path)
}

/** The present address of a file that an earlier run has set aside; empty when there is none. */
export async function recall(path: string, newPath: (file: Blob) => string): Promise<string> {
  const shelf = await openShelf('readwrite')
  const key = await done(shelf.index('paths').getKey(path))
  if (key === undefined) return ''
  const { file, paths } = (await done(shelf.get(key))) as Kept
  const now = present.get(key) ?? newPath(file)
  present.set(key, now)
  if (!paths.includes(now)) await done(shelf.put({ file, paths: [...paths, now] } satisfies Kept, key))
  return now
}

export async function forget(path: string): Promise<void> {
  const [key] = [...present].find(([, one]) => one === path) ?? []
  if (key === undefined) return
  present.delete(key)
  await done((await openShelf('readwrite')).delete(key))
}

/** Removes those that nobody needs; answers how many bytes they took. */
export async function clear(isNeeded: (path: string) => boolean): Promise<number> {
  let bytes = 0
  const shelf = await openShelf('readwrite')
  for (const key of await done(shelf.getAllKeys())) {
    const { file, paths } = (await done(shelf.get(key))) as Kept
    if (paths.some(isNeeded)) continue
    bytes += file.size
    await done(shelf.delete(key))
  }
  return bytes
}
