/** Runs a job while no other window of the app runs one of that name. A browser has such locks only with https. */
export const oneWindowAtATime = async <T>(name: string, job: () => Promise<T>): Promise<T> =>
  'locks' in navigator ? navigator.locks.request(name, job) : job()

/** Hears when another window of the app writes or removes a key. */
export function onOtherWindowChange(key: string, listener: (isThere: boolean) => void): void {
  window.addEventListener('storage', (event) => event.key === key && listener(event.newValue !== null))
}

/** How the keys of copies begin: what the backend has as well makes room for what only the phone has. */
export const COPY = 'copy_'

/** What has been written or removed and is not yet on the disk: `storage-on-disk.ts`. */
export const changes = { keys: new Set<string>(), heard: () => {} }
function noteChange(key: string): void {
  if (key.startsWith(COPY)) return
  changes.keys.add(key)
  changes.heard()
}

/**
 * Key-value storage of the phone: synchronous, keeps types and records.
 * Reading and removing never throw: a value that cannot be read counts as absent. Writing may throw (full, refused).
 */
const storageIn = (area: () => Storage, changed = (_key: string) => {}) => ({
  get<T = unknown>(key: string): T | undefined {
    try {
      const text = area().getItem(key)
      return text === null ? undefined : (JSON.parse(text) as T)
    } catch {
      return undefined
    }
  },

  /** As it is stored: tells cheaply whether a large value is still the one that was read before. */
  getText(key: string): string | null {
    try {
      return area().getItem(key)
    } catch {
      return null
    }
  },

  set(key: string, value: unknown): void {
    const text = JSON.stringify(value ?? null)
    try {
      area().setItem(key, text)
    } catch (failure) {
      const copies = this.keys().filter((one) => one.startsWith(COPY))
      if (key.startsWith(COPY) || !copies.length) throw failure
      copies.forEach(this.remove)
      area().setItem(key, text)
    }
    changed(key)
  },

  /** Writes what the app can do without, such as a cache: false when there was no room. */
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
      area().removeItem(key)
      changed(key)
    } catch {
      // What cannot be reached cannot be read either.
    }
  },

  keys(): string[] {
    try {
      return Object.keys(area())
    } catch {
      return []
    }
  },
})

export const storage = storageIn(() => localStorage, noteChange)
/** The same for this window alone, until it closes. */
export const windowStorage = storageIn(() => sessionStorage)
