import { storage } from '../shell/storage'

const PREFIX = 'copy_'

/** A last answer of the backend, kept on the phone to be shown at once next time. */
export interface StoredCopy {
  get: <Value>() => Value | undefined
  set: (value: unknown) => unknown
}

/** Give a function for a name that changes, as with the tab of a page. The copy goes when its user signs out. */
export function storedCopy(name: string | (() => string)): StoredCopy {
  const key = () => PREFIX + (typeof name === 'string' ? name : name())
  return {
    get: () => storage.get(key()),
    set: (value) => storage.trySet(key(), value),
  }
}

export const removeCopies = (): void =>
  storage
    .keys()
    .filter((key) => key.startsWith(PREFIX))
    .forEach(storage.remove)
