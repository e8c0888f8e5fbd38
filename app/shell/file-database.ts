import { toPromise, createIndexedDbOpener } from './indexed-db'

/**
 * A chosen file that is stored in IndexedDB, because the browser has no service worker: on the first start of the app,
 * and always without https. It gets a new `blob:` address in each run of the app. `paths` has all of them, so that it
 * can be found by any of them.
 */
interface StoredFile {
  file: Blob
  paths: string[]
}

const openStore = createIndexedDbOpener('files', (database) =>
  database.createObjectStore('files', { autoIncrement: true }).createIndex('paths', 'paths', { multiEntry: true }),
)

/** The current address of each stored file, by the key in the database. */
const currentPaths = new Map<IDBValidKey, string>()

/** Stores a file that has the temporary address `path`. */
export async function storeFile(path: string, file: Blob): Promise<void> {
  currentPaths.set(
    await toPromise((await openStore('readwrite')).add({ file, paths: [path] } satisfies StoredFile)),
    path,
  )
}

/**
 * Returns the current address of a stored file, or an empty text if there is no such file. `oldPath` is an address that
 * the file has now or had in an earlier run of the app. `createTempPath` creates a new address if the file has none
 * yet.
 */
export async function findStoredFilePath(oldPath: string, createTempPath: (file: Blob) => string): Promise<string> {
  const store = await openStore('readwrite')
  const key = await toPromise(store.index('paths').getKey(oldPath))
  if (key === undefined) return ''
  const { file, paths } = (await toPromise(store.get(key))) as StoredFile
  const currentPath = currentPaths.get(key) ?? createTempPath(file)
  currentPaths.set(key, currentPath)
  if (!paths.includes(currentPath))
    await toPromise(store.put({ file, paths: [...paths, currentPath] } satisfies StoredFile, key))
  return currentPath
}

/** Removes a file by its current address. */
export async function removeStoredFile(path: string): Promise<void> {
  const [key] = [...currentPaths].find(([, currentPath]) => currentPath === path) ?? []
  if (key === undefined) return
  currentPaths.delete(key)
  await toPromise((await openStore('readwrite')).delete(key))
}

/** Removes the stored files that are not needed. Returns their size in bytes. */
export async function removeUnneededStoredFiles(isNeeded: (path: string) => boolean): Promise<number> {
  let bytes = 0
  const store = await openStore('readwrite')
  for (const key of await toPromise(store.getAllKeys())) {
    const { file, paths } = (await toPromise(store.get(key))) as StoredFile
    if (paths.some(isNeeded)) continue
    bytes += file.size
    await toPromise(store.delete(key))
  }
  return bytes
}
