import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import fastifyStatic from '@fastify/static'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, refuse } from './routes'
import { findOrGenerateFile } from './generated-files'

const buildProjectPath = (folder: string) => fileURLToPath(new URL(`../../${folder}`, import.meta.url))

/**
 * Paths that the app requests to check its network connection. The same paths are also the folders of the files in
 * `product-files.ts`.
 */
export const PROBES = ['/api/actuator/member/health', '/wechat']

const { VITE_CHAT_CLIENT, VITE_CHAT_SERVICE = '' } = process.env

/**
 * Extra sources for pages with a support chat: the script of the chat may come from another server, and may connect to
 * its own service.
 */
const CHAT_SOURCES = {
  'script-src': VITE_CHAT_CLIENT ? new URL(VITE_CHAT_CLIENT).origin : '',
  'connect-src': VITE_CHAT_SERVICE,
}

/** Extra sources that single pages below `/static/` may use, by the name of the page. */
const EXTRA_SOURCES: Record<string, Record<string, string>> = {
  // This page downloads pictures from any server where the sticker agent has stored them.
  meme: { 'connect-src': 'http: https:' },
  'customer-service': CHAT_SOURCES,
  'pet-recognition': CHAT_SOURCES,
}

/**
 * Builds the content security policy: which sources the pages of the app may use. Scripts may come only from this
 * server. Pictures, videos and the pages in frames may come from anywhere.
 */
function buildContentPolicy(host: string, path: string, scriptHashes: string[]) {
  const serviceHost = process.env.VITE_SERVICE_HOST ?? ''
  // Allows this server by its host name too, because `'self'` doesn't work in sandboxed frames on iPhones.
  const ownOrigin = `'self' http://${host} https://${host}`
  const policy = {
    'default-src': ownOrigin,
    'script-src': `${ownOrigin} ${scriptHashes.join(' ')}`,
    // The built templates contain `style` attributes.
    'style-src': `${ownOrigin} 'unsafe-inline'`,
    'img-src': '* data: blob:',
    'media-src': '* data: blob:',
    // On older phones `'self'` doesn't include websockets.
    'connect-src': `${ownOrigin} blob: data: ws://${host} wss://${host} ${serviceHost} ${serviceHost.replace(/^http/, 'ws')} ${process.env.VITE_CODE_READER_HOST ?? ''}`,
    'frame-src': 'http: https:',
    'object-src': `'none'`,
    'base-uri': `'none'`,
  }
  const [, staticPage = ''] = path.match(/^\/static\/([\w-]+)/) ?? []
  return Object.entries(policy)
    .map(([directive, sources]) => `${directive} ${sources} ${EXTRA_SOURCES[staticPage]?.[directive] ?? ''}`)
    .join('; ')
}

/** Returns the hashes of the scripts in an HTML page, as the policy needs them to allow inline scripts. */
const hashInlineScripts = (page: string) =>
  [...page.matchAll(/<script(?![^>]*\bsrc=)[^>]*>(.*?)<\/script>/gs)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script!).digest('base64')}'`,
  )

/** Serves the built app. Unknown paths get its index page, because the app has its own router. */
export const builtApp: RouteModule = async ({ api, site }) => {
  // Refuses requests to unknown routes, which a newer version of the app may send. With the code `GONE` the app would
  // assume that a record was deleted, and discard what the user wanted to send.
  api.all('/*', publicRoute, () => refuse(NOT_POSSIBLE, '该功能暂未开放'))

  const builtFolder = buildProjectPath('dist')
  const generatedFolder = buildProjectPath('public')
  const indexFile = join(builtFolder, 'index.html')
  const scriptHashes = existsSync(indexFile) ? hashInlineScripts(readFileSync(indexFile, 'utf8')) : []

  site.addHook('onSend', async (request, reply) => {
    reply.header('X-Content-Type-Options', 'nosniff')
    if (String(reply.getHeader('Content-Type')).startsWith('text/html')) {
      reply.header('Content-Security-Policy', buildContentPolicy(request.host, request.url, scriptHashes))
    }
  })

  await site.register(fastifyStatic, {
    root: [builtFolder, generatedFolder],
    preCompressed: true,
    cacheControl: false,
    setHeaders(reply, path) {
      const isInFolder = (folder: string) =>
        [builtFolder, generatedFolder].some((root) => path.startsWith(join(root, folder)))
      const cacheControl =
        // The names of these files change with their content, so they can be cached for a year.
        (isInFolder('assets/') && 'public, max-age=31536000, immutable') ||
        // Pictures can change without getting a new name. Browsers show the cached one at once and look for a new one
        // in the background.
        (isInFolder('static/') &&
          !/\.(html|js|css)\b/.test(path) &&
          'public, max-age=600, stale-while-revalidate=31536000')
      reply.header('Cache-Control', cacheControl || 'no-cache')
      // The service worker requests these files without an `Origin` header, and module scripts with one. They can only
      // share the browser's cache if the reply doesn't vary by this header.
      reply.header('Vary', isInFolder('assets/') ? 'Accept-Encoding' : 'Accept-Encoding, Origin')
      // Other websites can't show the app in a frame. The other pages here must allow it, because the app shows them in
      // frames, also in its packages for phones.
      if (path.startsWith(indexFile)) reply.header('X-Frame-Options', 'DENY')
    },
  })

  // Needed because of the folder `/static/index/`, which would be found first.
  site.get('/static/index', (_, reply) => reply.sendFile('static/index.html'))

  site.setNotFoundHandler(async (request, reply) => {
    const path = request.url.split('?')[0]!
    // Static pages are requested without ".html", also if a folder has the same name.
    if (/^\/static\/[\w-]+$/.test(path) && existsSync(join(builtFolder, `${path}.html`)))
      return reply.sendFile(`${path}.html`)
    if (path.startsWith('/static/') && (await findOrGenerateFile(path.slice('/static/'.length))))
      return reply.sendFile(path, generatedFolder)
    if (/^\/control\/|\.\w+$/.test(path) || !['GET', 'HEAD'].includes(request.method))
      return reply.code(404).send('Not found')
    if (existsSync(indexFile)) return reply.sendFile('index.html')
    return reply.code(503).send('The app is not built yet: run `npm start`.')
  })

  for (const probe of PROBES) site.get(probe, () => ok('UP'))
}
