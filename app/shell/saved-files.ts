/**
 * Files that the app keeps for good. They lie in this cache; the service worker answers their addresses from it, also
 * offline. In a package `saved-files.native.ts` takes the place of this file.
 */
const CACHE_NAME = 'saved-files'

/** The address of each begins with this. */
export const savedPath: string = '/saved-files/'

/** False without a service worker, and until the first start has installed it. */
export const canSave = (): boolean => !!navigator.serviceWorker?.controller

/** Answers its address. */
export async function write(file: Blob): Promise<string> {
  const path = savedPath + crypto.randomUUID()
  const cache = await caches.open(CACHE_NAME)
  await cache.put(path, new Response(file, { headers: { 'Content-Type': file.type } }))
  return path
}

/** False once the browser has cleared it away. Asks no worker: a page that was reloaded by force has none. */
export const isSaved = (path: string): Promise<boolean> =>
  caches.open(CACHE_NAME).then(
    async (cache) => !!(await cache.match(path)),
    () => true,
  )

export const remove = async (path: string): Promise<unknown> => (await caches.open(CACHE_NAME)).delete(path)

/** Removes those that nobody needs; answers how many bytes they took. */
export async function clear(isNeeded: (path: string) => boolean): Promise<number> {
  // A browser has them only with https.
  if (!('caches' in window)) return 0
  const cache = await caches.open(CACHE_NAME)
  let bytes = 0
  for (const file of await cache.keys()) {
    if (isNeeded(new URL(file.url).pathname)) continue
    bytes += (await (await cache.match(file))!.blob()).size
    await cache.delete(file)
  }
  return bytes
}
