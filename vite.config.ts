import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { iconsByName } from './build/icons.ts'
import { rpx } from './build/rpx.ts'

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
  plugins: [vue({ template: { transformAssetUrls: false } }), iconsByName(), gallery()],
  css: { postcss: { plugins: [rpx()] } },
  build: { target: 'es2022', assetsInlineLimit: 0 },
  server: {
    proxy: {
      '/api': { target: 'http://localhost:8080', ws: true },
      '/wechat': 'http://localhost:8080',
      '/agreement-view.html': 'http://localhost:8080',
    },
  },
})
