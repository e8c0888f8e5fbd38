/**
 * Runs a job under a lock, so that other windows of the app wait with jobs of the same name. Without https, browsers
 * have no such locks and the job runs at once.
 */
export const runWithLock = async <T>(name: string, job: () => Promise<T>): Promise<T> =>
  'locks' in navigator ? navigator.locks.request(name, job) : job()

/** Adds a listener that runs when another window of the app writes or removes a key. */
export function onKeyChangedByOtherWindow(key: string, listener: (hasValue: boolean) => void): void {
  window.addEventListener('storage', (event) => event.key === key && listener(event.newValue !== null))
}

/**
 * Prefix of the keys of cached replies. They are removed when the storage is full, because the backend still has the
 * data.
 */
export const CACHE_PREFIX = 'copy_'

/** Keys that were written or removed since the last backup. `storage-backup.ts` makes the backups. */
export const unsavedChanges = { keys: new Set<string>(), onChange: () => {} }
function markKeyForBackup(key: string): void {
  if (key.startsWith(CACHE_PREFIX)) return
  unsavedChanges.keys.add(key)
  unsavedChanges.onChange()
}

/**
 * Creates an object that reads and writes a browser storage. Values are stored as JSON. Reading and removing never
 * throw: a value that cannot be read counts as missing. Writing may throw if the storage is full or not allowed.
 */
const createStorage = (getArea: () => Storage, onChange = (_key: string) => {}) => ({
  get<T = unknown>(key: string): T | undefined {
    try {
      const text = getArea().getItem(key)
      return text === null ? undefined : (JSON.parse(text) as T)
    } catch {
      return undefined
    }
  },

  /** Returns the stored JSON text. Comparing it is a fast way to find out whether a large value has changed. */
  getText(key: string): string | null {
    try {
      return getArea().getItem(key)
    } catch {
      return null
    }
  },

  set(key: string, value: unknown): void {
    const text = JSON.stringify(value ?? null)
    try {
      getArea().setItem(key, text)
    } catch (error) {
      const cacheKeys = this.keys().filter((storedKey) => storedKey.startsWith(CACHE_PREFIX))
      if (key.startsWith(CACHE_PREFIX) || !cacheKeys.length) throw error
      cacheKeys.forEach(this.remove)
      getArea().setItem(key, text)
    }
    onChange(key)
  },

  /** Writes a value that may be lost, such as a cache. Returns false if there is no space. */
  trySet(key: string, value: unknown): boolean {
    try {
      this.set(key, value)
      return true
    } catch {
      return false
    }
  },

  remove(key: string): void {
    try {
      getArea().removeItem(key)
      onChange(key)
    } catch {
      // Ignores the error: if the browser refuses access to the storage, `get()` returns undefined anyway.
    }
  },

  keys(): string[] {
    try {
      return Object.keys(getArea())
    } catch {
      return []
    }
  },
})

export const storage = createStorage(() => localStorage, markKeyForBackup)
/** Like `storage`, but only for this window and until it closes. */
export const windowStorage = createStorage(() => sessionStorage)
