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
