import { settings } from '../settings'
import { canSaveFiles, removeLocalFile, saveFile } from '../shell/files'
import { downloadFile } from '../shell/http'
import { log } from '../shell/log'
import { storage } from '../shell/storage'

const STORAGE_KEY = 'IMAGE_LOCAL_CACHE_MAP'
const RETRY_DELAY = 600_000

/** URL of a picture → local path of its saved copy. */
const savedCopies = new Map(Object.entries(storage.get<Record<string, string>>(STORAGE_KEY) ?? {}))
const runningDownloads = new Set<string>()
/** URL of a picture → time when its download last failed. */
const failureTimes = new Map<string, number>()

const canBeCached = (url: string) => /^(https?:\/\/|\d+$)/.test(url) && !settings.runsInBrowserPage

/** Returns the path of the saved copy of a picture. If there is none, returns the URL and starts to save a copy. */
export function getCachedImageUrl<T>(value: T): T | string {
  const url = typeof value === 'number' ? String(value) : value
  if (typeof url !== 'string' || !canBeCached(url)) return url
  const copy = savedCopies.get(url)
  if (!copy) cacheImage(url)
  return copy ?? url
}

/** Saves a local copy of a picture, unless there is one already or the download failed a short time ago. */
export function cacheImage(value: unknown): void {
  const url = String(value ?? '')
  if (!canBeCached(url) || savedCopies.has(url) || runningDownloads.has(url) || !canSaveFiles()) return
  if (Date.now() - (failureTimes.get(url) ?? -Infinity) < RETRY_DELAY) return
  runningDownloads.add(url)
  void downloadCopy(url).finally(() => runningDownloads.delete(url))
}

async function downloadCopy(url: string): Promise<void> {
  let tempFilePath = ''
  try {
    const reply = await downloadFile({ url })
    if (reply.status !== 200) throw new Error(`HTTP ${reply.status}`)
    tempFilePath = reply.tempFilePath
    savedCopies.set(url, await saveFile(tempFilePath))
    failureTimes.delete(url)
    saveCopyPaths()
  } catch (error) {
    failureTimes.set(url, Date.now())
    removeLocalFile(tempFilePath)
    log('warn', 'services/image-cache', '❌ 缓存图片失败，进入冷却:', error)
  }
}

const saveCopyPaths = () => storage.trySet(STORAGE_KEY, Object.fromEntries(savedCopies))

/**
 * Handles `error` events of all pictures in the app. The phone may have deleted a saved copy. Its picture then loads
 * from the original URL again.
 */
function reloadFromOriginalUrl(event: Event): void {
  const picture = event.target
  if (!(picture instanceof HTMLImageElement)) return
  const path = picture.getAttribute('src')
  const url = [...savedCopies].find(([, copy]) => copy === path)?.[0]
  if (!url) return
  savedCopies.delete(url)
  saveCopyPaths()
  // Other error handlers show a placeholder, which is only needed if the original URL fails too.
  event.stopImmediatePropagation()
  picture.src = url
}
document.addEventListener('error', reloadFromOriginalUrl, true)
