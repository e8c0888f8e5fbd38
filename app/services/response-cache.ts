import { COPY, storage } from '../shell/storage'

/** Stores the last reply of the backend on the phone, so that a page can show it before the new one arrives. */
export interface ResponseCache {
  get: <Value>() => Value | undefined
  set: (value: unknown) => unknown
}

/**
 * Creates a cache for one value. `name` can be a function, for example to use one cache for each tab. Cleared at
 * sign-out.
 */
export function createResponseCache(name: string | (() => string)): ResponseCache {
  const key = () => COPY + (typeof name === 'string' ? name : name())
  return {
    get: () => storage.get(key()),
    set: (value) => storage.trySet(key(), value),
  }
}

/** Creates a cache with one value for each of the last keys that `choice` returned, such as the selected day. */
export function createResponseCacheByKey(name: string, choice: () => string, most = 20): ResponseCache {
  const copies = createResponseCache(name)
  const all = () => copies.get<[choice: string, value: unknown][]>() ?? []
  return {
    get: <Value>() => all().find(([one]) => one === choice())?.[1] as Value | undefined,
    set: (value) => copies.set([[choice(), value], ...all().filter(([one]) => one !== choice())].slice(0, most)),
  }
}

export const clearResponseCaches = (): void =>
  storage
    .keys()
    .filter((key) => key.startsWith(COPY))
    .forEach(storage.remove)
