/**
 * Key-value storage of the phone: synchronous, keeps types and records.
 * Reading never throws: a value that cannot be read counts as absent. Writing may throw (full, refused).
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
    localStorage.removeItem(key)
  },

  keys(): string[] {
    return Object.keys(localStorage)
  },
}
