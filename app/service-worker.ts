/**
 * The service worker of the app. It caches the app's files, so that the app starts quickly and without a network. It
 * also serves the files that the app has saved on the phone with `shell/files.ts`.
 */
interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface FetchEvent extends WorkerEvent {
  request: Request
  respondWith(reply: Promise<Response>): void
}

// The build adds these two constants: the paths of the files to cache, beginning with those of the first pages, and a
// version that changes whenever one of the files changes.
declare const APP_FILES: string[]
declare const APP_VERSION: string

const worker = self as unknown as EventTarget & { skipWaiting(): void; clients: { claim(): Promise<void> } }
const CACHE = `app-${APP_VERSION}`

/** Finds cached files by their path alone, because neither the query nor the headers of a request change a file. */
const MATCH_BY_PATH = { ignoreSearch: true, ignoreVary: true }

/** Number of simultaneous downloads. A browser has six connections, and one stays free for requests of the page. */
const MAX_DOWNLOADS = 5

const getPath = (url: string) => new URL(url, location.origin).pathname

/**
 * Downloads the files that aren't in the cache yet. Each file is cached at once, because the user may close the app at
 * any time. The next visit then continues with the rest. Returns true if all files are in the cache.
 */
async function cacheFiles(files: string[]): Promise<boolean> {
  const cache = await caches.open(CACHE)
  const cachedPaths = new Set((await cache.keys()).map(({ url }) => getPath(url)))
  const missing = files.filter((file) => !cachedPaths.has(getPath(file))).values()
  let isComplete = true
  async function cacheMissingFiles() {
    for (const file of missing) {
      const request = new Request(file, {
        // A changed picture keeps its URL, so the browser's own cache may contain an old version.
        cache: file.startsWith('/static/') ? 'no-cache' : 'default',
        // Files that the user needs now are loaded first.
        priority: 'low',
      })
      await cache.add(request).catch(() => void (isComplete = false))
    }
  }
  await Promise.all(Array.from({ length: MAX_DOWNLOADS }, cacheMissingFiles))
  return isComplete
}

/** Caches this version of the app. The page `/` comes last, so a version whose page is in the cache is complete. */
async function cacheThisVersion() {
  if (!(await cacheFiles(APP_FILES)) || !(await cacheFiles(['/'])))
    throw new Error('Some files could not be cached. The next visit tries again.')
  worker.skipWaiting()
}

/**
 * Removes old versions of the app from the cache. Keeps the last complete one, because a page that is still open may
 * load more of its files.
 */
async function removeOldVersions() {
  const cacheNames = await caches.keys()
  const oldVersions = cacheNames.filter((name) => name.startsWith('app-') && name !== CACHE)
  const pages = await Promise.all(oldVersions.map((cacheName) => caches.match('/', { ...MATCH_BY_PATH, cacheName })))
  const lastComplete = oldVersions.findLast((_, index) => pages[index])
  await Promise.all(oldVersions.filter((name) => name !== lastComplete).map((name) => caches.delete(name)))
  await worker.clients.claim()
}

/** Returns the part of a file that a `Range` header requests. Video players load videos in parts. */
async function createPartialResponse(reply: Response, range: string) {
  const file = await reply.blob()
  const [, firstByte, lastByte] = range.match(/bytes=(\d*)-(\d*)/) ?? []
  // `bytes=-500` means the last 500 bytes.
  const start = firstByte ? Number(firstByte) : Math.max(0, file.size - Number(lastByte))
  const end = firstByte && lastByte ? Math.min(Number(lastByte), file.size - 1) : file.size - 1
  return new Response(file.slice(start, end + 1), {
    status: 206,
    headers: { 'Content-Type': file.type, 'Content-Range': `bytes ${start}-${end}/${file.size}` },
  })
}

const isSavedFile = (url: string) => new URL(url).pathname.startsWith('/saved-files/')

/**
 * Returns the start page of a newer version of the app, if `shell/offline.ts` has cached one before a reload. Removes
 * it from this cache, so that only this reload uses it. Later starts use the last version whose files are all cached,
 * because they must also work without a network.
 */
async function popNewerStartPage() {
  const page = await caches.match('/', { cacheName: 'newer-page' })
  if (page) await caches.delete('newer-page')
  return page
}

async function getFullResponse(request: Request): Promise<Response> {
  if (isSavedFile(request.url)) return (await caches.match(request)) ?? new Response(null, { status: 404 })
  const isPage = request.mode === 'navigate'
  const newerPage = isPage && (await popNewerStartPage())
  if (newerPage) return newerPage
  const cacheKey = isPage ? '/' : request
  const cache = await caches.open(CACHE)
  const cached = await cache.match(cacheKey, MATCH_BY_PATH)
  if (cached) return cached
  const reply = await fetch(request).catch(() => undefined)
  if (reply?.status === 200 && !isPage) void cache.put(request, reply.clone())
  if (reply?.ok) return reply
  // The cache of the previous version may have the file, for a page that still runs that version.
  return (await caches.match(cacheKey, MATCH_BY_PATH)) ?? reply ?? Response.error()
}

async function getResponse(request: Request) {
  const reply = await getFullResponse(request)
  const range = request.headers.get('range')
  return range && reply.status === 200 ? createPartialResponse(reply, range) : reply
}

/**
 * Whether this service worker answers a request. It does so for pages and files of the app, but not for data, uploads
 * and pages of the backend.
 */
function shouldAnswerRequest({ method, url, mode }: Request) {
  const { origin, pathname } = new URL(url)
  if (method !== 'GET' || origin !== location.origin) return false
  if (mode === 'navigate') return pathname === '/' || pathname.startsWith('/pages')
  return /^\/(assets|static|saved-files)\//.test(pathname)
}

/** Caches files that the page has loaded at the first visit, before this service worker was active. */
const cacheLoadedFiles = (urls: string[]) =>
  cacheFiles(urls.filter((url) => shouldAnswerRequest(new Request(url)) && !isSavedFile(url)))

worker.addEventListener('install', (event) => (event as WorkerEvent).waitUntil(cacheThisVersion()))
worker.addEventListener('activate', (event) => (event as WorkerEvent).waitUntil(removeOldVersions()))
worker.addEventListener('fetch', (event) => {
  const { request } = event as FetchEvent
  if (shouldAnswerRequest(request)) (event as FetchEvent).respondWith(getResponse(request))
})
worker.addEventListener('message', (event) =>
  (event as WorkerEvent).waitUntil(cacheLoadedFiles((event as MessageEvent<string[]>).data)),
)
