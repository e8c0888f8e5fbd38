import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { build, type Connect, type Plugin, type Rolldown, type ViteDevServer } from 'vite'
import { rpxPlugin } from './rpx.ts'

const FOLDER = 'app/static-pages'
const MIME_TYPES: Record<string, string> = { html: 'text/html', js: 'text/javascript', css: 'text/css' }

const listStaticPageNames = async () =>
  (await readdir(FOLDER)).filter((name) => name.endsWith('.html')).map((name) => name.slice(0, -'.html'.length))

/**
 * Builds a static page. Returns its files by name: `name.html` unchanged, one script and one stylesheet with everything
 * that `name.ts` imports. The script is not a module, because browsers refuse modules in sandboxed frames and in pages
 * that are opened from a file.
 */
async function buildStaticPage(name: string) {
  const html = await readFile(`${FOLDER}/${name}.html`, 'utf8')
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    css: { postcss: { plugins: [rpxPlugin()] } },
    build: {
      target: 'es2020',
      write: false,
      cssCodeSplit: false,
      assetsInlineLimit: 0,
      rolldownOptions: { input: `${FOLDER}/${name}.ts`, output: { format: 'iife' } },
    },
  })
  const files = new Map([[`${name}.html`, html]])
  for (const file of [result].flat().flatMap((output) => ('output' in output ? output.output : []))) {
    const extension = file.fileName.split('.').at(-1)!
    files.set(`${name}.${extension}`, file.type === 'chunk' ? file.code : String(file.source))
  }
  return files
}

/** Sends a file of a static page if the request is for one. Otherwise `next` handles the request. */
const sendStaticPage: Connect.NextHandleFunction = async (request, response, next) => {
  const [, name, extension = 'html'] = request.url?.match(/^\/static\/([\w-]+)(?:\.(html|js|css))?(?:\?.*)?$/) ?? []
  if (!name || !existsSync(`${FOLDER}/${name}.html`)) return next()
  const files = await buildStaticPage(name).catch(next)
  if (files)
    response.setHeader('Content-Type', `${MIME_TYPES[extension]}; charset=utf-8`).end(files.get(`${name}.${extension}`))
}
function addStaticPagesToServer(server: ViteDevServer) {
  server.middlewares.use(sendStaticPage)
}

async function addStaticPagesToBuild(this: Rolldown.PluginContext) {
  for (const name of await listStaticPageNames()) {
    for (const [fileName, source] of await buildStaticPage(name)) {
      this.emitFile({ type: 'asset', fileName: `static/${fileName}`, source })
    }
  }
}

/**
 * Builds the pages in `app/static-pages/`, which work without the app. The URL of a page is `/static/name`, without
 * ".html".
 */
export const staticPagesPlugin = (): Plugin => ({
  name: 'static-pages',
  configureServer: addStaticPagesToServer,
  generateBundle: addStaticPagesToBuild,
})
