import type { DictItem } from '../data/general/dictionary'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { DICT } from './endpoints/general'
import { succeeded } from './reply'
import { request } from './request'

const PREFIX = 'dict_cache_'
const ONE_DAY = 86_400_000

interface Kept {
  data: DictItem[]
  timestamp: number
}

/** The labelled values of a backend dictionary, asked for once a day; an empty list when it was never to be had. */
export async function $getDict(type: string): Promise<DictItem[]> {
  if (!type) {
    log('error', 'services/dictionary', '❌ 字典类型不能为空')
    return []
  }
  const { data: known = [], timestamp = 0 } = storage.get<Partial<Kept>>(PREFIX + type) ?? {}
  if (Date.now() - timestamp <= ONE_DAY) return known
  try {
    const reply = await request<DictItem[]>({ url: DICT.LIST_BY_TYPE, data: { type } })
    if (succeeded(reply) && Array.isArray(reply.data)) {
      storage.trySet(PREFIX + type, { data: reply.data, timestamp: Date.now() } satisfies Kept)
      return reply.data
    }
    log('warn', 'services/dictionary', `⚠️ 字典数据格式异常: ${type}`)
  } catch (error) {
    log('warn', 'services/dictionary', type, error)
  }
  return known
}

/** Several dictionaries at once, by their types. */
export async function $getDictBatch(types: string[]): Promise<Record<string, DictItem[]>> {
  if (!types?.length) log('error', 'services/dictionary', '❌ 字典类型数组不能为空')
  return Object.fromEntries(await Promise.all((types ?? []).map(async (type) => [type, await $getDict(type)])))
}

/** Forgets one dictionary, or all of them. */
export function $clearDictCache(type?: string): void {
  const keys = type ? [PREFIX + type] : storage.keys().filter((key) => key.startsWith(PREFIX))
  for (const key of keys) storage.remove(key)
}

/** A dictionary in the form of a reply; an empty one counts as a failure. */
export async function getDictResponse(type: string): Promise<{ code: 0 | 1; data: DictItem[] }> {
  const data = await $getDict(type)
  return { code: data.length ? 0 : 1, data }
}
