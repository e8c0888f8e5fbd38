import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './scripts/chromium.mjs'

// The tests in `app/` and `native/` run in a real browser, those in `native/` only because they need its XML parser.
// All other tests run in Node.js.
export default defineConfig({
  test: {
    silent: 'passed-only',
    // In ms. On a busy machine, the browser may need more than the default minute to start. Vitest ignores this option
    // inside `projects`.
    browser: { connectTimeout: 180_000 },
    projects: [
      {
        extends: './vite.config.ts',
        // Lets Vite find all packages before the first test. If it found one later, it would reload the pages of
        // running tests.
        optimizeDeps: {
          entries: ['app/main.ts', 'app/routes.ts', 'app/**/*.test.ts'],
          // Vite doesn't find these two packages by itself, because only web workers import them.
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
            // Allows videos to play without a tap, as in the packaged app.
            provider: playwright({
              launchOptions: { executablePath: findChromium(), args: ['--autoplay-policy=no-user-gesture-required'] },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      // The next two projects don't test Vue components. They need the plugin for `vitest related`, which follows all
      // imports, also those of .vue files.
      {
        plugins: [vue()],
        test: {
          name: 'node',
          include: ['{backend,build,art,scripts}/**/*.test.ts'],
          // In ms. The defaults are too short for a busy machine.
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
      // End-to-end tests: they use the built app in a browser, as a user would.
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
