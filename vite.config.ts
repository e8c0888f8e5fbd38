import { existsSync } from 'node:fs'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { packagedAppPlugin } from './build/packaged-app.ts'
import { iconsPlugin } from './build/icons.ts'
import { rpxPlugin } from './build/rpx.ts'
import { staticPagesPlugin } from './build/static-pages.ts'
import { inlineStylesPlugin } from './build/inline-styles.ts'

const backendUrl = `http://localhost:${process.env.PORT || 8080}`

/** Serves the component gallery on the development server. All paths below /gallery/ get the same HTML file. */
const galleryPlugin = (): Plugin => ({
  name: 'gallery',
  configureServer: ({ middlewares }) => {
    middlewares.use((request, _, next) => {
      if (/^\/gallery\/[^./]*(\?.*)?$/.test(request.url ?? '')) request.url = '/gallery/index.html'
      next()
    })
  },
})

export default defineConfig({
  // `transformAssetUrls` is off, because pictures are plain URLs below /static/ and not modules.
  plugins: [
    vue({ template: { transformAssetUrls: false }, features: { optionsAPI: false } }),
    iconsPlugin(),
    galleryPlugin(),
    staticPagesPlugin(),
    inlineStylesPlugin(),
    packagedAppPlugin(),
  ],
  css: { postcss: { plugins: [rpxPlugin()] } },
  build: {
    target: 'es2022',
    assetsInlineLimit: 0,
    // The backend serves `public/` directly, because some of its files are created only after the build.
    copyPublicDir: false,
    // Vite warns about files that are larger than this, in kB. The largest one is the complete icon set, which only the
    // icon editor loads.
    chunkSizeWarningLimit: 1200,
    rolldownOptions: {
      external: /^\/static\//,
      // Hides a warning about libheif-js, which reads HEIC photos. It imports modules of Node.js, but doesn't need them
      // in a browser.
      onLog: (level, log, showLog) => /externalized.*libheif-js/.test(log.message) || showLog(level, log),
      // Turns off a warning about the first two pages. `main.ts` always loads them, although `first-pages.ts` also
      // contains dynamic imports for them.
      checks: { pluginTimings: false, ineffectiveDynamicImport: false },
      input: { index: 'index.html', sw: 'app/service-worker.ts' },
      output: {
        entryFileNames: ({ name }) => (name === 'sw' ? 'sw.js' : 'assets/[name]-[hash].js'),
        // Adds a comment to the chart library ("engine"). It tells Chromium to compile all functions of the library
        // during the download, because the first chart needs most of them.
        postBanner: ({ name }) => (name === 'engine' ? '//# allFunctionsCalledOnLoad' : ''),
      },
    },
  },
  server: {
    // Tests run without a backend. With a proxy, Vite would print an error for each of their requests.
    proxy: process.env.VITEST
      ? undefined
      : {
          '/api': { target: backendUrl, ws: true },
          '/wechat': backendUrl,
          '/control': backendUrl,
          '/nearby': backendUrl,
          '/web-chat': backendUrl,
          '/agreement-view.html': backendUrl,
          // Vite serves the pictures that exist. The backend draws a missing one when it is first requested.
          '/static': { target: backendUrl, bypass: ({ url }) => (existsSync(`public${url}`) ? url : undefined) },
        },
  },
})
