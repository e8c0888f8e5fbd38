import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import fastifyStatic from '@fastify/static'
import { type Area, ok, refuse } from './area'
import { productFiles } from './product-files'

const fromRoot = (folder: string) => fileURLToPath(new URL(`../${folder}`, import.meta.url))

/** Addresses that the app asks to learn whether it has a network; product files lie below them. */
const PROBES = ['/api/actuator/member/health', '/wechat']

/** The built app, with its own page for every address that is no file. */
export const builtApp: Area = async ({ site }) => {
  const built = fromRoot('dist')

  await site.register(fastifyStatic, {
    root: built,
    preCompressed: true,
    cacheControl: false,
    setHeaders(response, path) {
      const isIn = (folder: string) => path.startsWith(join(built, folder))
      const lifetime =
        // Names below assets/ change with their content.
        (isIn('assets/') && 'public, max-age=31536000, immutable') ||
        // Pictures keep their name: shown at once, and asked for again behind the scenes.
        (isIn('static/') && 'public, max-age=600, stale-while-revalidate=31536000')
      response.setHeader('Cache-Control', lifetime || 'no-cache')
      response.setHeader('Vary', 'Accept-Encoding')
    },
  })

  site.setNotFoundHandler((request, reply) => {
    const path = request.url.split('?')[0]!
    if (path.startsWith('/api/')) refuse(404, '该功能暂未开放')
    // Without a build, pictures and sounds come from where they are made.
    if (path.startsWith('/static/')) return reply.sendFile(decodeURIComponent(path), fromRoot('public'))
    if (/^\/control\/|\.\w+$/.test(path) || !['GET', 'HEAD'].includes(request.method))
      return reply.code(404).send('Not found')
    if (existsSync(join(built, 'index.html'))) return reply.sendFile('index.html')
    return reply.code(503).send('The app is not built yet: run `npm start`.')
  })

  for (const probe of PROBES) {
    site.get(probe, () => ok('UP'))
    for (const folder of ['static/json', 'config']) {
      site.get<{ Params: { file: string } }>(`${probe}/${folder}/:file`, ({ params }, reply) =>
        Object.hasOwn(productFiles, params.file) ? productFiles[params.file] : reply.code(404).send(),
      )
    }
  }
}
