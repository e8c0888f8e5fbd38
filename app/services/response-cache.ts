import { CACHE_PREFIX, storage } from '../shell/storage'

/** Stores the last reply of the backend on the phone, so that a page can show it before the new one arrives. */
export interface ResponseCache {
  getCachedData: <Value>() => Value | undefined
  setCachedData: (data: unknown) => unknown
}

/**
 * Creates a cache for one value. `name` can be a function, for example to use one cache for each tab. Cleared at
 * sign-out.
 */
export function createResponseCache(name: string | (() => string)): ResponseCache {
  const getStorageKey = () => CACHE_PREFIX + (typeof name === 'string' ? name : name())
  return {
    getCachedData: () => storage.get(getStorageKey()),
    setCachedData: (value) => storage.trySet(getStorageKey(), value),
  }
}

/**
 * Creates a cache with one value for each key. `getCurrentKey` returns the key to read or write now, such as the
 * selected day. Only the last `maxKeys` keys are stored.
 */
export function createKeyedResponseCache(name: string, getCurrentKey: () => string, maxKeys = 20): ResponseCache {
  const cache = createResponseCache(name)
  const readCachedEntries = () => cache.getCachedData<[key: string, value: unknown][]>() ?? []
  return {
    getCachedData: <Value>() => readCachedEntries().find(([key]) => key === getCurrentKey())?.[1] as Value | undefined,
    setCachedData: (value) =>
      cache.setCachedData(
        [[getCurrentKey(), value], ...readCachedEntries().filter(([key]) => key !== getCurrentKey())].slice(0, maxKeys),
      ),
  }
}

export const clearResponseCaches = (): void =>
  storage
    .keys()
    .filter((key) => key.startsWith(CACHE_PREFIX))
    .forEach(storage.remove)
