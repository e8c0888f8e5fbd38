import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import fastifyStatic from '@fastify/static'
import { type Area, NOT_POSSIBLE, ok, open, refuse } from './area'
import { madeFile } from './made-files'

const fromRoot = (folder: string) => fileURLToPath(new URL(`../../${folder}`, import.meta.url))

/** Addresses that the app asks to learn whether it has a network; product files lie below them. */
export const PROBES = ['/api/actuator/member/health', '/wechat']

const { VITE_CHAT_CLIENT, VITE_CHAT_SERVICE = '' } = process.env

/** The chat with an assistant: its script may come from outside and ask its own service. */
const CHAT = {
  'script-src': VITE_CHAT_CLIENT ? new URL(VITE_CHAT_CLIENT).origin : '',
  'connect-src': VITE_CHAT_SERVICE,
}

/** What pages below /static/ may do beyond what the app may, by their name. */
const RIGHTS: Record<string, Record<string, string>> = {
  // Downloads pictures from wherever the agent that drew them keeps them.
  meme: { 'connect-src': 'http: https:' },
  'customer-service': CHAT,
  'pet-recognition': CHAT,
}

/**
 * What the app's pages may load and run. Scripts come from here alone; pictures, films and the pages that the app
 * shows in a frame come from anywhere.
 */
function contentPolicy(host: string, path: string, scripts: string[]) {
  const service = process.env.VITE_SERVICE_HOST ?? ''
  // In a sandboxed frame iPhones know no 'self'.
  const here = `'self' http://${host} https://${host}`
  const policy = {
    'default-src': here,
    'script-src': `${here} ${scripts.join(' ')}`,
    // Attributes of the built templates.
    'style-src': `${here} 'unsafe-inline'`,
    'img-src': '* data: blob:',
    'media-src': '* data: blob:',
    // Older phones do not count websockets among what comes from here.
    'connect-src': `${here} blob: data: ws://${host} wss://${host} ${service} ${service.replace(/^http/, 'ws')} ${process.env.VITE_CODE_READER_HOST ?? ''}`,
    'frame-src': 'http: https:',
    'object-src': `'none'`,
    'base-uri': `'none'`,
  }
  const [, staticPage = ''] = path.match(/^\/static\/([\w-]+)/) ?? []
  return Object.entries(policy)
    .map(([what, from]) => `${what} ${from} ${RIGHTS[staticPage]?.[what] ?? ''}`)
    .join('; ')
}

/** The scripts that stand in the page itself, as the policy names them. */
const scriptsIn = (page: string) =>
  [...page.matchAll(/<script(?![^>]*\bsrc=)[^>]*>(.*?)<\/script>/gs)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script!).digest('base64')}'`,
  )

/** The built app, with its own page for every address that is no file. */
export const builtApp: Area = async ({ api, site }) => {
  // Not GONE: a newer app would think that what it wanted to send has been deleted, and forget it.
  api.all('/*', open, () => refuse(NOT_POSSIBLE, '该功能暂未开放'))

  const built = fromRoot('dist')
  const made = fromRoot('public')
  const page = join(built, 'index.html')
  const scripts = existsSync(page) ? scriptsIn(readFileSync(page, 'utf8')) : []

  site.addHook('onSend', async (request, reply) => {
    reply.header('X-Content-Type-Options', 'nosniff')
    if (String(reply.getHeader('Content-Type')).startsWith('text/html')) {
      reply.header('Content-Security-Policy', contentPolicy(request.host, request.url, scripts))
    }
  })

  await site.register(fastifyStatic, {
    root: [built, made],
    preCompressed: true,
    cacheControl: false,
    setHeaders(reply, path) {
      const isIn = (folder: string) => [built, made].some((root) => path.startsWith(join(root, folder)))
      const lifetime =
        // Names below assets/ change with their content.
        (isIn('assets/') && 'public, max-age=31536000, immutable') ||
        // Pictures keep their name: shown at once, and asked for again behind the scenes.
        (isIn('static/') && !/\.(html|js|css)\b/.test(path) && 'public, max-age=600, stale-while-revalidate=31536000')
      reply.header('Cache-Control', lifetime || 'no-cache')
      // The offline worker asks without an origin, modules with one. They share the browser's copy of a file only if
      // the answer doesn't vary by it.
      reply.header('Vary', isIn('assets/') ? 'Accept-Encoding' : 'Accept-Encoding, Origin')
      // No site may show the app in a frame. The other pages here are shown in frames by the app, also by its packages.
      if (path.startsWith(page)) reply.header('X-Frame-Options', 'DENY')
    },
  })

  // There is a folder /static/index/, too, which would be found first.
  site.get('/static/index', (_, reply) => reply.sendFile('static/index.html'))

  site.setNotFoundHandler(async (request, reply) => {
    const path = request.url.split('?')[0]!
    // Static pages are opened by their name without an ending, also where a folder has the same.
    if (/^\/static\/[\w-]+$/.test(path) && existsSync(join(built, `${path}.html`)))
      return reply.sendFile(`${path}.html`)
    if (path.startsWith('/static/') && (await madeFile(path.slice('/static/'.length))))
      return reply.sendFile(path, made)
    if (/^\/control\/|\.\w+$/.test(path) || !['GET', 'HEAD'].includes(request.method))
      return reply.code(404).send('Not found')
    if (existsSync(page)) return reply.sendFile('index.html')
    return reply.code(503).send('The app is not built yet: run `npm start`.')
  })

  for (const probe of PROBES) site.get(probe, () => ok('UP'))
}
