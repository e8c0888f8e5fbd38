/**
 * Keeps the app's own files on the phone, so that it opens at once and without a network, and answers the addresses
 * of files that the app saved (`shell/files.ts`).
 */
interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface FetchEvent extends WorkerEvent {
  request: Request
  respondWith(reply: Promise<Response>): void
}

// Filled in by the build: every file to keep from the start, those of the first pages first, and a name that changes
// whenever one of them does.
declare const APP_FILES: string[]
declare const APP_VERSION: string

const worker = self as unknown as EventTarget & { skipWaiting(): void; clients: { claim(): Promise<void> } }
const CACHE = `app-${APP_VERSION}`

/** A file is the same for whoever asks, whatever the backend says of its header lines. */
const BY_PATH = { ignoreSearch: true, ignoreVary: true }

/** Files that are fetched at once: of a browser's six connections one stays free for the page's own calls. */
const LANES = 5

const pathOf = (address: string) => new URL(address, location.origin).pathname

/** Keeps each file as it comes: a visit may end at any time, and the next one goes on from there. True once all are there. */
async function keep(files: string[]): Promise<boolean> {
  const cache = await caches.open(CACHE)
  const kept = new Set((await cache.keys()).map(({ url }) => pathOf(url)))
  const missing = files.filter((file) => !kept.has(pathOf(file))).values()
  let isWhole = true
  async function fetchInTurn() {
    for (const file of missing) {
      const request = new Request(file, {
        // Pictures keep their address when they change: the browser's own copy may be an old one.
        cache: file.startsWith('/static/') ? 'no-cache' : 'default',
        // Whatever the user opens meanwhile comes first.
        priority: 'low',
      })
      await cache.add(request).catch(() => void (isWhole = false))
    }
  }
  await Promise.all(Array.from({ length: LANES }, fetchInTurn))
  return isWhole
}

/** Its page comes last: a version that has one is whole. */
async function install() {
  if (!(await keep(APP_FILES)) || !(await keep(['/']))) throw new Error('more at the next visit')
  worker.skipWaiting()
}

/** A page that is still open runs the version before this one and may yet load a part of it. */
async function removeOldVersions() {
  const others = (await caches.keys()).filter((name) => name.startsWith('app-') && name !== CACHE)
  const pages = await Promise.all(others.map((cacheName) => caches.match('/', { ...BY_PATH, cacheName })))
  const before = others.findLast((_, place) => pages[place])
  await Promise.all(others.filter((name) => name !== before).map((name) => caches.delete(name)))
  await worker.clients.claim()
}

/** Players ask for a video piece by piece. */
async function piece(reply: Response, range: string) {
  const file = await reply.blob()
  const [, from, to] = range.match(/bytes=(\d*)-(\d*)/) ?? []
  // Without a start the number counts from the end.
  const start = from ? Number(from) : Math.max(0, file.size - Number(to))
  const end = from && to ? Math.min(Number(to), file.size - 1) : file.size - 1
  return new Response(file.slice(start, end + 1), {
    status: 206,
    headers: { 'Content-Type': file.type, 'Content-Range': `bytes ${start}-${end}/${file.size}` },
  })
}

const isSavedFile = (url: string) => new URL(url).pathname.startsWith('/saved-files/')

/** The page of a newer version, where the running app has asked for it (`shell/offline.ts`). Once: it may not be whole. */
async function takeNewerPage() {
  const page = await caches.match('/', { cacheName: 'newer-page' })
  if (page) await caches.delete('newer-page')
  return page
}

async function find(request: Request): Promise<Response> {
  if (isSavedFile(request.url)) return (await caches.match(request)) ?? new Response(null, { status: 404 })
  const isPage = request.mode === 'navigate'
  const newer = isPage && (await takeNewerPage())
  if (newer) return newer
  const wanted = isPage ? '/' : request
  const cache = await caches.open(CACHE)
  const kept = await cache.match(wanted, BY_PATH)
  if (kept) return kept
  const reply = await fetch(request).catch(() => undefined)
  if (reply?.status === 200 && !isPage) void cache.put(request, reply.clone())
  if (reply?.ok) return reply
  // A part of the version before this one, for a page that still runs it.
  return (await caches.match(wanted, BY_PATH)) ?? reply ?? Response.error()
}

async function answer(request: Request) {
  const reply = await find(request)
  const range = request.headers.get('range')
  return range && reply.status === 200 ? piece(reply, range) : reply
}

/** Pages of the backend's own, its answers and its uploads are never kept here. */
function isOurs({ method, url, mode }: Request) {
  const { origin, pathname } = new URL(url)
  if (method !== 'GET' || origin !== location.origin) return false
  if (mode === 'navigate') return pathname === '/' || pathname.startsWith('/pages')
  return /^\/(assets|static|saved-files)\//.test(pathname)
}

/** What the first visit loaded before this worker was there. */
const keepLoaded = (urls: string[]) => keep(urls.filter((one) => isOurs(new Request(one)) && !isSavedFile(one)))

worker.addEventListener('install', (event) => (event as WorkerEvent).waitUntil(install()))
worker.addEventListener('activate', (event) => (event as WorkerEvent).waitUntil(removeOldVersions()))
worker.addEventListener('fetch', (event) => {
  const { request } = event as FetchEvent
  if (isOurs(request)) (event as FetchEvent).respondWith(answer(request))
})
worker.addEventListener('message', (event) =>
  (event as WorkerEvent).waitUntil(keepLoaded((event as MessageEvent<string[]>).data)),
)
