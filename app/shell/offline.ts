import { send } from './http'
import { windowStorage } from './storage'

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

/** The page with which the app would start now; "" while the backend does not answer. */
async function nextStart(): Promise<string> {
  const reply = await send({ url: '/', timeout: 3000 }).catch(() => undefined)
  const page = String(reply?.body)
  return page.includes('type="module"') ? page : ''
}

/** Over plain http nothing but the backend could bring the app back. */
export const canStartAnew = async (): Promise<boolean> => !!(await nextStart())

export const startAnew = (): void => location.reload()

const RESTARTED_FROM = 'restarted_from_version'
const running = (): string => document.querySelector('script[type=module][src]')?.getAttribute('src') ?? ''
/** It did not help this version: something else is wrong. */
const hasStartedAnew = () => windowStorage.get(RESTARTED_FROM) === running()

/**
 * When the backend has a newer app than the one that runs, parts of this one may be gone: starts the new one, once, and
 * returns true.
 */
export async function startNewerVersion(): Promise<boolean> {
  if (hasStartedAnew()) return false
  const page = await nextStart()
  if (!page || page.includes(running())) return false
  // The worker would start the version that it has.
  if ('caches' in window) await keepNewerPage().catch(() => {})
  if (!windowStorage.trySet(RESTARTED_FROM, running())) return false
  startAnew()
  return true
}

/** The worker answers the next start with it (`service-worker.ts`). */
const keepNewerPage = async () => (await caches.open('newer-page')).add('/')
