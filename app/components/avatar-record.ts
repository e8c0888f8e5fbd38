import { log } from '../shell/log'
import { storage } from '../shell/storage'

const STORAGE_KEY = 'avatar_image_cache'
const DAYS_90 = 7_776_000_000

interface Entry {
  /** The address that was drawn. */
  data: string
  timestamp: number
}
/** The network pictures that avatars have shown, by address. */
type AvatarRecord = Record<string, Entry>

const isAlive = (entry?: Entry) => Date.now() - (entry?.timestamp ?? 0) < DAYS_90
const isRemote = (address: string) => /^https?:/.test(address)

function save(record: AvatarRecord): void {
  if (!storage.trySet(STORAGE_KEY, record)) log('warn', 'components/avatar-record', '保存头像缓存失败:')
}

/** One reading serves all avatars that are drawn together. */
let current: AvatarRecord | undefined

/** The record without what is too old, which also leaves the storage. */
export function avatarRecord(): AvatarRecord {
  if (current) return current
  const stored = Object.entries(storage.get<AvatarRecord>(STORAGE_KEY) ?? {})
  const alive = stored.filter(([, entry]) => isAlive(entry))
  current = Object.fromEntries(alive)
  if (alive.length < stored.length) save(current)
  queueMicrotask(() => (current = undefined))
  return current
}

export const drawnAddress = (src: string): string => (isRemote(src) && avatarRecord()[src]?.data) || src

/** Notes a network picture that has loaded; what other avatars noted meanwhile stays. */
export function noteAvatar(src: string): void {
  const record = avatarRecord()
  if (!isRemote(src) || record[src]) return
  record[src] = { data: src, timestamp: Date.now() }
  save(record)
}
