import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import serveFiles from '@fastify/static'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { trainTopicClassifiers } from '../../backend/chat/companions/help-topics.ts'
import { buildServer } from '../../backend/server.ts'
import { findOrInstallChromium } from '../chromium.mjs'
import { root } from '../prepare.mjs'
import { createBenchmarkData } from './sample-data.ts'

/** Builds two minimal pages, with whose speed the app is compared. The benchmark's server serves them at `/bench/`. */
async function buildPagesForComparison(outputFolder) {
  for (const name of ['bare', 'requests']) {
    await build({
      configFile: false,
      root,
      logLevel: 'error',
      build: {
        outDir: outputFolder,
        emptyOutDir: false,
        copyPublicDir: false,
        rolldownOptions: {
          input: `scripts/bench/page-${name}.ts`,
          output: { entryFileNames: `${name}.js` },
          // Leaves out the Vue components that `routes.ts` imports, because the minimal pages don't need them.
          external: /\.vue$/,
        },
      },
    })
    writeFileSync(
      join(outputFolder, `${name}.html`),
      `<!doctype html><div id="app"></div><script type="module" src="${name}.js"></script>`,
    )
  }
}

/**
 * Starts a server with the app and a browser. Returns functions for the measurements and the number of results that
 * were worse than their limit.
 */
export async function startServerAndBrowser() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const [login, collectorLogin] = await createBenchmarkData(join(folder, 'data'))
  await buildPagesForComparison(join(folder, 'pages'))
  const server = await buildServer({ dataDir: join(folder, 'data') })
  await server.register(serveFiles, { root: join(folder, 'pages'), prefix: '/bench/', decorateReply: false })
  const url = await server.listen({ port: 0 })
  // Trains the classifiers now. Otherwise the backend would train them after its first replies, which would slow down
  // the first measurement.
  await trainTopicClassifiers()
  const browser = await chromium.launch({
    executablePath: await findOrInstallChromium(),
    args: ['--js-flags=--expose-gc'],
  })

  const benchmark = {
    url,
    failedCount: 0,

    /**
     * Opens a browser window with the size of a phone, whose user has already agreed to the privacy terms. Also returns
     * a DevTools session (`cdp`), which can slow the phone down.
     */
    async createPhone(browserOptions) {
      const phone = await browser.newContext({
        baseURL: url,
        viewport: { width: 390, height: 844 },
        deviceScaleFactor: 3,
        timezoneId: 'Asia/Shanghai',
        hasTouch: true,
        ...browserOptions,
      })
      await phone.addInitScript(() => localStorage.setItem('splash_privacy_consent_v1', '1'))
      const page = await phone.newPage()
      return { phone, page, cdp: await phone.newCDPSession(page) }
    },

    /** Login data of the user with very many spaces, devices and photos. */
    collectorLogin,

    /** Signs a user in. The page must be loaded again afterwards. */
    signIn: (page, loginData = login) =>
      page.evaluate(({ accessToken, refreshToken, expiresTime, userId }) => {
        const stored = { access_token: accessToken, refresh_token: refreshToken, token_expires_time: expiresTime }
        Object.assign(stored, { user_id: userId, is_logged_in: true, hasShowGuide: '1' })
        for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value))
      }, loginData),

    /** Prints a result, and counts it as failed if it is above the limit. */
    reportResult(name, value, limit, unit = '') {
      const isGoodEnough = value <= limit
      if (!isGoodEnough) benchmark.failedCount++
      const text = unit === 's' ? value.toFixed(2) : value.toFixed()
      console.log(`${isGoodEnough ? '✓' : '✗'} ${name}: ${text} ${unit} (limit: ${limit})`)
    },

    async stopBrowserAndServer() {
      await browser.close()
      await server.close()
      rmSync(folder, { recursive: true })
    },
  }
  return benchmark
}
