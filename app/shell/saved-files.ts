/**
 * Name of the cache with the files that the app has saved. The service worker returns them, also without a network. In
 * the packaged app, `saved-files.native.ts` replaces this file.
 */
const CACHE_NAME = 'saved-files'

/** The address of each saved file begins with this path. */
export const savedFilesPath: string = '/saved-files/'

/** Whether files can be saved. That needs a service worker, which is not active yet on the first start. */
export const hasFileStorage = (): boolean => !!navigator.serviceWorker?.controller

/** Saves a file and returns its address. */
export async function writeSavedFile(file: Blob): Promise<string> {
  const path = savedFilesPath + crypto.randomUUID()
  const cache = await caches.open(CACHE_NAME)
  await cache.put(path, new Response(file, { headers: { 'Content-Type': file.type } }))
  return path
}

/**
 * Whether a saved file still exists. The browser may have removed it. Reads the cache directly, because after a forced
 * reload the page has no service worker.
 */
export const isFileSaved = (path: string): Promise<boolean> =>
  caches.open(CACHE_NAME).then(
    async (cache) => !!(await cache.match(path)),
    () => true,
  )

export const removeSavedFile = async (path: string): Promise<unknown> => (await caches.open(CACHE_NAME)).delete(path)

/** Removes the saved files that are not needed. Returns their size in bytes. */
export async function removeUnneededSavedFiles(isNeeded: (path: string) => boolean): Promise<number> {
  // Browsers have caches only with https.
  if (!('caches' in window)) return 0
  const cache = await caches.open(CACHE_NAME)
  let bytes = 0
  for (const request of await cache.keys()) {
    if (isNeeded(new URL(request.url).pathname)) continue
    bytes += (await (await cache.match(request))!.blob()).size
    await cache.delete(request)
  }
  return bytes
}
