import { copyFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const MODE = 'native'

/** Matches tags of index.html that only browsers need, such as the link to the icon. */
const BROWSER_TAGS = /\s*<(meta name="apple|link rel="(manifest|icon|apple))[^>]*>/g
/**
 * Files of `public/` that the packaged app doesn't need. It gets the sample content from the backend, and its icons and
 * start screens belong to the Android or iOS project.
 */
const START_SCREENS = ['480x720', '720x1242', '1080x1882'].map((size) => `static/bg/app${size}.png`)
const BROWSER_FILES = ['manifest.webmanifest', 'sample-clips', 'static/sample', 'static/app', ...START_SCREENS]

/**
 * Changes the build for `vite build --mode native`, which creates the app for the Android and iOS packages. A file
 * `name.native.ts` replaces `name.ts`. Imports that end with `.ts` still get `name.ts`.
 */
export const packagedAppPlugin = (): Plugin => ({
  name: 'for-phones',
  apply: (_, { mode }) => mode === MODE,
  config(config) {
    // The packaged app has no service worker. It contains the files of `public/`, because no backend serves them.
    config.build!.rolldownOptions!.input = 'index.html'
    config.build!.copyPublicDir = true
    return { resolve: { extensions: ['.native.ts', '.mjs', '.js', '.ts', '.json'] } }
  },
  transformIndexHtml: {
    order: 'pre',
    handler: (html) => html.replace('/app/main.ts', '/app/main.native.ts').replace(BROWSER_TAGS, ''),
  },
  async writeBundle({ dir }) {
    await copyFile('native/old-browser.html', join(dir!, 'old-browser.html'))
    await Promise.all(BROWSER_FILES.map((name) => rm(join(dir!, name), { recursive: true, force: true })))
  },
})
