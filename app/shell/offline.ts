import { sendHttpRequest } from './http'
import { windowStorage } from './storage'

/** Registers the service worker, which caches the app so that it also opens without a network. */
export async function enableOfflineUse(): Promise<void> {
  const { serviceWorker } = navigator
  if (!serviceWorker) return
  const isFirstVisit = !serviceWorker.controller
  await serviceWorker.register('/sw.js')
  if (!isFirstVisit) return
  const { active } = await serviceWorker.ready
  // These files were loaded before the service worker was active. It caches them now.
  active?.postMessage(performance.getEntriesByType('resource').map(({ name }) => name))
}

/** Fetches the app's HTML page from the backend. Returns an empty text if the backend doesn't reply. */
async function fetchStartPage(): Promise<string> {
  const reply = await sendHttpRequest({ url: '/', timeout: 3000 }).catch(() => undefined)
  const page = String(reply?.body)
  return page.includes('type="module"') ? page : ''
}

/**
 * Whether the backend can be reached. Without https there is no offline copy, so a reload without a network would end
 * on an error page.
 */
export const canReloadApp = async (): Promise<boolean> => !!(await fetchStartPage())

export const reloadApp = (): void => location.reload()

const RELOADED_VERSION_KEY = 'restarted_from_version'
const getRunningScriptUrl = (): string => document.querySelector('script[type=module][src]')?.getAttribute('src') ?? ''
/** Whether the app has already been reloaded to replace this version. Another reload wouldn't help. */
const hasReloadedForThisVersion = () => windowStorage.get(RELOADED_VERSION_KEY) === getRunningScriptUrl()

/**
 * Reloads the app and returns true if the backend has a newer version, because the backend may have deleted files of
 * the running one. Does so only once for each version.
 */
export async function reloadIfOutdated(): Promise<boolean> {
  if (hasReloadedForThisVersion()) return false
  const page = await fetchStartPage()
  if (!page || page.includes(getRunningScriptUrl())) return false
  // Otherwise the service worker would open the old version from its cache.
  if ('caches' in window) await cacheNewerStartPage().catch(() => {})
  if (!windowStorage.trySet(RELOADED_VERSION_KEY, getRunningScriptUrl())) return false
  reloadApp()
  return true
}

/** Caches the HTML page of the new version. `service-worker.ts` uses it for the next start of the app. */
const cacheNewerStartPage = async () => (await caches.open('newer-page')).add('/')
