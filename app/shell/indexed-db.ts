/** Turns an IndexedDB request into a promise. */
export function toPromise<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error!)
  })
}

/**
 * Returns a function that opens the object store of an IndexedDB database. Both have the name `name`. `createStore`
 * runs when the database is new.
 */
export function createIndexedDbOpener(
  name: string,
  createStore = (database: IDBDatabase): unknown => database.createObjectStore(name),
) {
  let database: Promise<IDBDatabase> | undefined
  return async (mode: IDBTransactionMode): Promise<IDBObjectStore> => {
    if (!database) {
      const opening = indexedDB.open(name, 1)
      opening.onupgradeneeded = () => createStore(opening.result)
      database = toPromise(opening)
    }
    return (await database).transaction(name, mode).objectStore(name)
  }
}
