import { copyFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const MODE = 'native'

/**
 * Browsers use these lines of the page and these files. The backend has the samples, the package around the app its icons
 * and start screens.
 */
const BROWSER_LINES = /\s*<(meta name="apple|link rel="(manifest|icon|apple))[^>]*>/g
const START_SCREENS = ['480x720', '720x1242', '1080x1882'].map((size) => `static/bg/app${size}.png`)
const BROWSER_FILES = ['manifest.webmanifest', 'sample-clips', 'static/sample', 'static/app', ...START_SCREENS]

/**
 * `vite build --mode native` makes the app as the packages for phones hold it: a file `name.native.ts` takes the place
 * of the `name.ts` beside it, except for whoever writes that ending.
 */
export const forPhones = (): Plugin => ({
  name: 'for-phones',
  apply: (_, { mode }) => mode === MODE,
  config(config) {
    // Without the service worker, but with all pictures: there is no backend that serves them.
    config.build!.rolldownOptions!.input = 'index.html'
    config.build!.copyPublicDir = true
    return { resolve: { extensions: ['.native.ts', '.mjs', '.js', '.ts', '.json'] } }
  },
  transformIndexHtml: {
    order: 'pre',
    handler: (page) => page.replace('/app/main.ts', '/app/main.native.ts').replace(BROWSER_LINES, ''),
  },
  async writeBundle({ dir }) {
    await copyFile('native/old-browser.html', join(dir!, 'old-browser.html'))
    await Promise.all(BROWSER_FILES.map((name) => rm(join(dir!, name), { recursive: true, force: true })))
  },
})
