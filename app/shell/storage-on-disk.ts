import { startAnew } from './offline'
import { done, shelfOf } from './shelf'
import { changes, COPY, storage } from './storage'

/**
 * Browsers put their storage on the disk up to a minute late. When the phone ends the app before, what was typed last
 * is gone, and with an old token, which the backend has replaced, its user would be signed out. Their database writes at
 * once: so each change goes there as well, and the next start brings back what the storage has lost.
 */

const openShelf = shelfOf('storage')

/** Counts what went to the disk, in both places: the storage with the lower number has lost something. */
const COUNT = 'storage_on_disk'
const PAUSE = 300

let pause: ReturnType<typeof setTimeout> | undefined

async function keep(): Promise<void> {
  storage.trySet(COUNT, (storage.get<number>(COUNT) ?? 0) + 1)
  const keys = [...changes.keys]
  changes.keys.clear()
  clearTimeout(pause)
  pause = undefined
  try {
    const shelf = await openShelf('readwrite')
    for (const key of keys) {
      const text = storage.getText(key)
      if (text === null) shelf.delete(key)
      else shelf.put(text, key)
    }
    await new Promise((resolve, reject) => {
      shelf.transaction.oncomplete = resolve
      shelf.transaction.onabort = reject
    })
  } catch {
    // With the next change.
    keys.forEach((key) => changes.keys.add(key))
  }
}

const ownKeys = () => storage.keys().filter((key) => !key.startsWith(COPY))

/** False when there is no room for it: then the next start would fare no better. */
function bringBack(onDisk: Map<string, string>): boolean {
  if (!storage.trySet(COUNT, JSON.parse(onDisk.get(COUNT)!))) return false
  ownKeys().forEach((key) => onDisk.has(key) || storage.remove(key))
  for (const [key, text] of onDisk) storage.trySet(key, JSON.parse(text))
  return true
}

/** Starts the app anew when the storage had lost something. */
export async function keepStorageOnDisk(restart = startAnew): Promise<void> {
  const shelf = await openShelf('readonly')
  const [keys, texts] = await Promise.all([done(shelf.getAllKeys()), done<string[]>(shelf.getAll())])
  const onDisk = new Map(keys.map((key, place) => [String(key), texts[place]!]))
  const hasLost = Number(onDisk.get(COUNT) ?? 0) > (storage.get<number>(COUNT) ?? 0)
  if (hasLost && bringBack(onDisk)) return restart()

  // An earlier run may have ended before it could write.
  for (const key of [...onDisk.keys(), ...ownKeys()])
    if ((onDisk.get(key) ?? null) !== storage.getText(key)) changes.keys.add(key)
  changes.heard = () => void (pause ??= setTimeout(keep, PAUSE))
  if (changes.keys.size) changes.heard()
}
