import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './scripts/chromium.mjs'

// The app's code runs in a real browser, as does what reads XML; everything else in Node.js.
export default defineConfig({
  test: {
    silent: 'passed-only',
    // On a busy machine the browser may need more than the usual minute to answer. Vitest reads this only here.
    browser: { connectTimeout: 180_000 },
    projects: [
      {
        extends: './vite.config.ts',
        // All packages are found before the first test: one found later would load every page anew.
        optimizeDeps: {
          entries: ['app/main.ts', 'app/routes.ts', 'app/**/*.test.ts'],
          // In workers, where nobody looks for them.
          include: ['zxing-wasm/reader', '@breezystack/lamejs'],
        },
        test: {
          name: 'app',
          include: ['app/**/*.test.ts', 'native/*.test.ts'],
          setupFiles: ['app/testing/setup.ts'],
          expect: { poll: { timeout: 10_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 390, height: 844 },
            // A film may play without a tap, as inside the phone's app.
            provider: playwright({
              launchOptions: { executablePath: findChromium(), args: ['--autoplay-policy=no-user-gesture-required'] },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      // The next two read no page. But some of their imports lead to pages, and `vitest related` follows them.
      {
        plugins: [vue()],
        test: {
          name: 'node',
          include: ['{backend,build,art,scripts}/**/*.test.ts'],
          // On a busy machine things take longer than the usual second.
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
      // A person's ways through the built app.
      {
        plugins: [vue()],
        test: {
          name: 'walks',
          include: ['walks/**/*.test.ts'],
          globalSetup: 'walks/build.ts',
          testTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
