import type { DictItem } from '../data/general/dictionary'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { DICT } from './endpoints/general'
import { hasSucceeded } from './reply'
import { request } from './request'

const PREFIX = 'dict_cache_'
const ONE_DAY = 86_400_000

interface CachedDictionary {
  data: DictItem[]
  timestamp: number
}

/**
 * Returns the values and labels of a backend dictionary. It is requested once a day. If that fails, the result is the
 * last known list, or an empty one.
 */
export async function $getDict(type: string): Promise<DictItem[]> {
  if (!type) {
    log('error', 'services/dictionary', '❌ 字典类型不能为空')
    return []
  }
  const { data: cached = [], timestamp = 0 } = storage.get<Partial<CachedDictionary>>(PREFIX + type) ?? {}
  if (Date.now() - timestamp <= ONE_DAY) return cached
  try {
    const reply = await request<DictItem[]>({ url: DICT.LIST_BY_TYPE, data: { type } })
    if (hasSucceeded(reply) && Array.isArray(reply.data)) {
      storage.trySet(PREFIX + type, { data: reply.data, timestamp: Date.now() } satisfies CachedDictionary)
      return reply.data
    }
    log('warn', 'services/dictionary', `⚠️ 字典数据格式异常: ${type}`)
  } catch (error) {
    log('warn', 'services/dictionary', type, error)
  }
  return cached
}

/** Returns several dictionaries as a record with their types as keys. */
export async function $getDictBatch(types: string[]): Promise<Record<string, DictItem[]>> {
  if (!types?.length) log('error', 'services/dictionary', '❌ 字典类型数组不能为空')
  return Object.fromEntries(await Promise.all((types ?? []).map(async (type) => [type, await $getDict(type)])))
}

/** Removes one dictionary from the cache, or all of them. */
export function $clearDictCache(type?: string): void {
  const keys = type ? [PREFIX + type] : storage.keys().filter((key) => key.startsWith(PREFIX))
  for (const key of keys) storage.remove(key)
}

/** Returns a dictionary in the form of a backend reply. `code` is 1 for an empty one. */
export async function getDictResponse(type: string): Promise<{ code: 0 | 1; data: DictItem[] }> {
  const data = await $getDict(type)
  return { code: data.length ? 0 : 1, data }
}
