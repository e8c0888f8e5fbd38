import { log } from '../shell/log'
import { storage } from '../shell/storage'

const STORAGE_KEY = 'avatar_image_cache'
const DAYS_90 = 7_776_000_000

interface CacheEntry {
  /** The URL of the picture that was shown. So far it is always the same as the key of this entry. */
  data: string
  timestamp: number
}
/**
 * Remembers which network pictures avatars have shown, and when. The key is the URL that the avatar has received.
 * The pictures themselves are not stored.
 */
type AvatarCache = Record<string, CacheEntry>

const isRecent = (entry?: CacheEntry) => Date.now() - (entry?.timestamp ?? 0) < DAYS_90
const isNetworkUrl = (url: string) => /^https?:/.test(url)

function saveCache(cache: AvatarCache): void {
  if (!storage.trySet(STORAGE_KEY, cache)) log('warn', 'components/avatar-cache', '保存头像缓存失败:')
}

/**
 * The cache as read from the storage. It is kept only for a moment, so that avatars that are drawn together read the
 * storage once.
 */
let currentCache: AvatarCache | undefined

/** Returns the cache without entries older than 90 days. These are removed from the storage, too. */
export function getAvatarCache(): AvatarCache {
  if (currentCache) return currentCache
  const entries = Object.entries(storage.get<AvatarCache>(STORAGE_KEY) ?? {})
  const recentEntries = entries.filter(([, entry]) => isRecent(entry))
  currentCache = Object.fromEntries(recentEntries)
  if (recentEntries.length < entries.length) saveCache(currentCache)
  queueMicrotask(() => (currentCache = undefined))
  return currentCache
}

/** Returns the URL in the cache entry of a network picture, or `src` if there is no entry. */
export const getCachedAvatarUrl = (src: string): string => (isNetworkUrl(src) && getAvatarCache()[src]?.data) || src

/**
 * Saves the URL of a network picture that has loaded. Keeps the entries that other avatars have added meanwhile.
 */
export function cacheAvatarUrl(src: string): void {
  const cache = getAvatarCache()
  if (!isNetworkUrl(src) || cache[src]) return
  cache[src] = { data: src, timestamp: Date.now() }
  saveCache(cache)
}
