import { copyFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ConfigEnv, Plugin, UserConfig } from 'vite'

/** Matches tags of index.html that only browsers need, such as the link to the icon. */
const BROWSER_TAGS = /\s*<(meta name="apple|link rel="(manifest|icon|apple))[^>]*>/g
/**
 * Files of `public/` that the packaged app doesn't need. It gets the sample content from the backend, and its icons and
 * start screens belong to the Android or iOS project.
 */
const START_SCREENS = ['480x720', '720x1242', '1080x1882'].map((size) => `static/bg/app${size}.png`)
const BROWSER_FILES = ['manifest.webmanifest', 'sample-clips', 'static/sample', 'static/app', ...START_SCREENS]

const isPackagedAppBuild = (_: UserConfig, { mode }: ConfigEnv) => mode === 'native'

function adaptViteOptions(options: UserConfig) {
  // The packaged app has no service worker. It contains the files of `public/`, because no backend serves them.
  options.build!.rolldownOptions!.input = 'index.html'
  options.build!.copyPublicDir = true
  return { resolve: { extensions: ['.native.ts', '.mjs', '.js', '.ts', '.json'] } }
}

const adaptIndexHtml = (html: string) => html.replace('/app/main.ts', '/app/main.native.ts').replace(BROWSER_TAGS, '')

/** Adds the page for phones with an old browser to the built app, and deletes the files that only browsers need. */
async function adaptBuiltFilesToPhones({ dir: outputFolder }: { dir?: string }) {
  await copyFile('native/old-browser.html', join(outputFolder!, 'old-browser.html'))
  await Promise.all(BROWSER_FILES.map((name) => rm(join(outputFolder!, name), { recursive: true, force: true })))
}

/**
 * Changes the build for `vite build --mode native`, which creates the app for the Android and iOS packages. A file
 * `name.native.ts` replaces `name.ts`. Imports that end with `.ts` still get `name.ts`.
 */
export const packagedAppPlugin = (): Plugin => ({
  name: 'for-phones',
  apply: isPackagedAppBuild,
  config: adaptViteOptions,
  transformIndexHtml: { order: 'pre', handler: adaptIndexHtml },
  writeBundle: adaptBuiltFilesToPhones,
})
