import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { build, type Plugin } from 'vite'
import { rpx } from './rpx.ts'

const FOLDER = 'app/static-pages'
const TYPES: Record<string, string> = { html: 'text/html', js: 'text/javascript', css: 'text/css' }

const pageNames = async () =>
  (await readdir(FOLDER)).filter((name) => name.endsWith('.html')).map((name) => name.slice(0, -'.html'.length))

/**
 * The page as it ships: `name.html` as it was written, and all that `name.ts` imports in one script and one sheet
 * beside it. A classic script: it also runs in a sandboxed frame and from a file, where browsers refuse modules.
 */
async function filesOf(name: string) {
  const html = await readFile(`${FOLDER}/${name}.html`, 'utf8')
  const made = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    css: { postcss: { plugins: [rpx()] } },
    build: {
      target: 'es2020',
      write: false,
      cssCodeSplit: false,
      assetsInlineLimit: 0,
      rolldownOptions: { input: `${FOLDER}/${name}.ts`, output: { format: 'iife' } },
    },
  })
  const files = new Map([[`${name}.html`, html]])
  for (const file of [made].flat().flatMap((one) => ('output' in one ? one.output : []))) {
    const ending = file.fileName.split('.').at(-1)!
    files.set(`${name}.${ending}`, file.type === 'chunk' ? file.code : String(file.source))
  }
  return files
}

/** The pages below `app/static-pages/`, which run without the app: each at `/static/` and its name, without an ending. */
export function staticPages(): Plugin {
  return {
    name: 'static-pages',
    configureServer({ middlewares }) {
      middlewares.use(async (request, response, next) => {
        const [, name, ending = 'html'] = request.url?.match(/^\/static\/([\w-]+)(?:\.(html|js|css))?(?:\?.*)?$/) ?? []
        if (!name || !existsSync(`${FOLDER}/${name}.html`)) return next()
        const files = await filesOf(name).catch(next)
        if (files)
          response.setHeader('Content-Type', `${TYPES[ending]}; charset=utf-8`).end(files.get(`${name}.${ending}`))
      })
    },
    async generateBundle() {
      for (const name of await pageNames()) {
        for (const [fileName, source] of await filesOf(name)) {
          this.emitFile({ type: 'asset', fileName: `static/${fileName}`, source })
        }
      }
    },
  }
}
