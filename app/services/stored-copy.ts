import { COPY, storage } from '../shell/storage'

/** A last answer of the backend, kept on the phone to be shown at once next time. */
export interface StoredCopy {
  get: <Value>() => Value | undefined
  set: (value: unknown) => unknown
}

/** Give a function for a name that changes, as with the tab of a page. The copy goes when its user signs out. */
export function storedCopy(name: string | (() => string)): StoredCopy {
  const key = () => COPY + (typeof name === 'string' ? name : name())
  return {
    get: () => storage.get(key()),
    set: (value) => storage.trySet(key(), value),
  }
}

/** A copy for each of the last few choices, such as the days that somebody turned to. */
export function storedCopies(name: string, choice: () => string, most = 20): StoredCopy {
  const copies = storedCopy(name)
  const all = () => copies.get<[choice: string, value: unknown][]>() ?? []
  return {
    get: <Value>() => all().find(([one]) => one === choice())?.[1] as Value | undefined,
    set: (value) => copies.set([[choice(), value], ...all().filter(([one]) => one !== choice())].slice(0, most)),
  }
}

export const removeCopies = (): void =>
  storage
    .keys()
    .filter((key) => key.startsWith(COPY))
    .forEach(storage.remove)
