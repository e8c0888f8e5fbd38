import { settings } from '../settings'
import { canSaveFiles, releaseFile, saveFile } from '../shell/files'
import { download } from '../shell/http'
import { log } from '../shell/log'
import { storage } from '../shell/storage'

const STORAGE_KEY = 'IMAGE_LOCAL_CACHE_MAP'
const COOL_DOWN = 600_000

/** Address of a picture → its saved copy. */
const saved = new Map(Object.entries(storage.get<Record<string, string>>(STORAGE_KEY) ?? {}))
const inFlight = new Set<string>()
/** Address → time of the last failure. */
const failed = new Map<string, number>()

const isRemote = (url: string) => /^(https?:\/\/|\d+$)/.test(url) && !settings.runsInBrowserPage

/** What to show for a picture's address: the saved copy, else the address itself while a copy is being saved. */
export function getCachedImageUrl<T>(value: T): T | string {
  const url = typeof value === 'number' ? String(value) : value
  if (typeof url !== 'string' || !isRemote(url)) return url
  const copy = saved.get(url)
  if (!copy) cacheImage(url)
  return copy ?? url
}

/** Saves a copy of a picture for later starts, when that is worth it. */
export function cacheImage(value: unknown): void {
  const url = String(value ?? '')
  if (!isRemote(url) || saved.has(url) || inFlight.has(url) || !canSaveFiles()) return
  if (Date.now() - (failed.get(url) ?? -Infinity) < COOL_DOWN) return
  inFlight.add(url)
  void save(url).finally(() => inFlight.delete(url))
}

async function save(url: string): Promise<void> {
  let tempFilePath = ''
  try {
    const answer = await download({ url })
    if (answer.status !== 200) throw new Error(`HTTP ${answer.status}`)
    tempFilePath = answer.tempFilePath
    saved.set(url, await saveFile(tempFilePath))
    failed.delete(url)
    store()
  } catch (error) {
    failed.set(url, Date.now())
    releaseFile(tempFilePath)
    log('warn', 'services/image-cache', '❌ 缓存图片失败，进入冷却:', error)
  }
}

const store = () => storage.trySet(STORAGE_KEY, Object.fromEntries(saved))

/** The phone may have cleared its files: a picture whose copy is gone shows its address again, wherever it stands. */
function replaceLostCopy(event: Event): void {
  const picture = event.target
  if (!(picture instanceof HTMLImageElement)) return
  const path = picture.getAttribute('src')
  const url = [...saved].find(([, copy]) => copy === path)?.[0]
  if (!url) return
  saved.delete(url)
  store()
  // Every other fallback is for an address that does not load either.
  event.stopImmediatePropagation()
  picture.src = url
}
document.addEventListener('error', replaceLostCopy, true)
