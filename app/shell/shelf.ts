/** What a request to the browser's database brings. */
export function done<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error!)
  })
}

/** Opens the one store of a database. */
export function shelfOf(name: string, build = (database: IDBDatabase): unknown => database.createObjectStore(name)) {
  let database: Promise<IDBDatabase> | undefined
  return async (mode: IDBTransactionMode): Promise<IDBObjectStore> => {
    if (!database) {
      const opening = indexedDB.open(name, 1)
      opening.onupgradeneeded = () => build(opening.result)
      database = done(opening)
    }
    return (await database).transaction(name, mode).objectStore(name)
  }
}
