import { reloadApp } from './offline'
import { toPromise, createIndexedDbOpener } from './indexed-db'
import { unsavedChanges, CACHE_PREFIX, storage } from './storage'

/**
 * This file keeps a backup of `storage` in IndexedDB. Browsers may write their local storage to the disk a minute late.
 * If the phone stops the app before that, the latest input is lost. The user would even be signed out, because the
 * storage then has an old token that is no longer valid. IndexedDB is written at once. The next start restores lost
 * values from there.
 */

const openStore = createIndexedDbOpener('storage')

/**
 * Key of the number of backups so far. This number is stored in `storage` and in IndexedDB. If the number in `storage`
 * is lower, `storage` has lost data.
 */
const COUNT_KEY = 'storage_on_disk'
const SAVE_DELAY_MS = 300

let saveTimer: ReturnType<typeof setTimeout> | undefined

async function backUpChangedKeys(): Promise<void> {
  storage.trySet(COUNT_KEY, (storage.get<number>(COUNT_KEY) ?? 0) + 1)
  const keys = [...unsavedChanges.keys]
  unsavedChanges.keys.clear()
  clearTimeout(saveTimer)
  saveTimer = undefined
  try {
    const store = await openStore('readwrite')
    for (const key of keys) {
      const text = storage.getText(key)
      if (text === null) store.delete(key)
      else store.put(text, key)
    }
    await new Promise((resolve, reject) => {
      store.transaction.oncomplete = resolve
      store.transaction.onabort = reject
    })
  } catch {
    // Backs up these keys again together with the next change.
    keys.forEach((key) => unsavedChanges.keys.add(key))
  }
}

/** Returns all keys of `storage` except those of cached replies, which need no backup. */
const getKeysToBackUp = () => storage.keys().filter((key) => !key.startsWith(CACHE_PREFIX))

/** Replaces the values in `storage` by those of the backup. Returns false if there is no space. */
function restoreStorage(backup: Map<string, string>): boolean {
  if (!storage.trySet(COUNT_KEY, JSON.parse(backup.get(COUNT_KEY)!))) return false
  getKeysToBackUp().forEach((key) => backup.has(key) || storage.remove(key))
  for (const [key, text] of backup) storage.trySet(key, JSON.parse(text))
  return true
}

/** Starts to back up `storage`. If it has lost data, restores the data and reloads the app. */
export async function startStorageBackup(reload = reloadApp): Promise<void> {
  const store = await openStore('readonly')
  const [keys, texts] = await Promise.all([toPromise(store.getAllKeys()), toPromise<string[]>(store.getAll())])
  const backup = new Map(keys.map((key, index) => [String(key), texts[index]!]))
  const hasLost = Number(backup.get(COUNT_KEY) ?? 0) > (storage.get<number>(COUNT_KEY) ?? 0)
  if (hasLost && restoreStorage(backup)) return reload()

  // Backs up the changes for which the last run of the app had no time.
  for (const key of [...backup.keys(), ...getKeysToBackUp()])
    if ((backup.get(key) ?? null) !== storage.getText(key)) unsavedChanges.keys.add(key)
  unsavedChanges.onChange = () => void (saveTimer ??= setTimeout(backUpChangedKeys, SAVE_DELAY_MS))
  if (unsavedChanges.keys.size) unsavedChanges.onChange()
}
