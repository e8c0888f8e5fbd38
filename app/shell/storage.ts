/**
 * Key-value storage of the phone: synchronous, keeps types and records.
 * Reading and removing never throw: a value that cannot be read counts as absent. Writing may throw (full, refused).
 */
export const storage = {
  get<T = unknown>(key: string): T | undefined {
    try {
      const text = localStorage.getItem(key)
      return text === null ? undefined : (JSON.parse(text) as T)
    } catch {
      return undefined
    }
  },

  set(key: string, value: unknown): void {
    localStorage.setItem(key, JSON.stringify(value ?? null))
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
      localStorage.removeItem(key)
    } catch {
      // What cannot be reached cannot be read either.
    }
  },

  keys(): string[] {
    try {
      return Object.keys(localStorage)
    } catch {
      return []
    }
  },
}
