import { existsSync } from 'node:fs'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { forPhones } from './build/for-phones.ts'
import { iconsByName } from './build/icons.ts'
import { rpx } from './build/rpx.ts'
import { staticPages } from './build/static-pages.ts'
import { stylesInPage } from './build/styles-in-page.ts'

const backend = `http://localhost:${process.env.PORT || 8080}`

/** The components' gallery is a second small app of the dev server: /gallery/ and the pages below it. */
const gallery = (): Plugin => ({
  name: 'gallery',
  configureServer: ({ middlewares }) => {
    middlewares.use((request, _, next) => {
      if (/^\/gallery\/[^./]*(\?.*)?$/.test(request.url ?? '')) request.url = '/gallery/index.html'
      next()
    })
  },
})

export default defineConfig({
  // Pictures are plain addresses below /static/, not modules.
  plugins: [
    vue({ template: { transformAssetUrls: false }, features: { optionsAPI: false } }),
    iconsByName(),
    gallery(),
    staticPages(),
    stylesInPage(),
    forPhones(),
  ],
  css: { postcss: { plugins: [rpx()] } },
  build: {
    target: 'es2022',
    assetsInlineLimit: 0,
    // The backend serves `public/` as it is: what is made there may come after the build.
    copyPublicDir: false,
    // The whole icon set, loaded only by the icon editor.
    chunkSizeWarningLimit: 1200,
    rolldownOptions: {
      external: /^\/static\//,
      // What reads HEIC photos looks for modules of Node.js, and does without them in a browser.
      onLog: (level, log, tell) => /externalized.*libheif-js/.test(log.message) || tell(level, log),
      // The first two pages stand in the table like all others, and come with the first file: main.ts.
      checks: { pluginTimings: false, ineffectiveDynamicImport: false },
      input: { index: 'index.html', sw: 'app/service-worker.ts' },
      output: {
        entryFileNames: ({ name }) => (name === 'sw' ? 'sw.js' : 'assets/[name]-[hash].js'),
        // The first chart needs most of its engine: the browser compiles it all while it comes, not piece by piece.
        postBanner: ({ name }) => (name === 'engine' ? '//# allFunctionsCalledOnLoad' : ''),
      },
    },
  },
  server: {
    // Tests have no backend, and would tell of each call that fails.
    proxy: process.env.VITEST
      ? undefined
      : {
          '/api': { target: backend, ws: true },
          '/wechat': backend,
          '/control': backend,
          '/nearby': backend,
          '/web-chat': backend,
          '/agreement-view.html': backend,
          // Has those made that are asked for for the first time.
          '/static': { target: backend, bypass: ({ url }) => (existsSync(`public${url}`) ? url : undefined) },
        },
  },
})
