import { send } from './http'

/** Lets the service worker keep the app on this phone, from the first visit on. */
export async function keepAppOffline(): Promise<void> {
  const { serviceWorker } = navigator
  if (!serviceWorker) return
  const isFirstVisit = !serviceWorker.controller
  await serviceWorker.register('/sw.js')
  if (!isFirstVisit) return
  const { active } = await serviceWorker.ready
  // These came before there was anybody to keep them.
  active?.postMessage(performance.getEntriesByType('resource').map(({ name }) => name))
}

const RESTARTED_FROM = 'restarted_from_version'

/**
 * When the backend has a newer app than the one that runs, parts of this one may be gone: starts the new one, once,
 * and returns true.
 */
export async function startNewerVersion(): Promise<boolean> {
  const running = document.querySelector('script[type=module][src]')?.getAttribute('src')
  if (!running || sessionStorage.getItem(RESTARTED_FROM) === running) return false
  const reply = await send({ url: '/', timeout: 3000 }).catch(() => undefined)
  const newest = String(reply?.body)
  if (!newest.includes('type="module"') || newest.includes(running)) return false
  sessionStorage.setItem(RESTARTED_FROM, running)
  location.reload()
  return true
}
