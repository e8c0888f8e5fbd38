import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import serveFiles from '@fastify/static'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { learnConcerns } from '../../backend/chat/companions/concerns.ts'
import { buildServer } from '../../backend/server.ts'
import { ensureChromium } from '../chromium.mjs'
import { root } from '../prepare.mjs'
import { prepareHomes } from './homes.ts'

/** Pages to compare with, served beside the app below /bench/. */
async function buildPages(folder) {
  for (const name of ['bare', 'requests']) {
    await build({
      configFile: false,
      root,
      logLevel: 'error',
      build: {
        outDir: folder,
        emptyOutDir: false,
        copyPublicDir: false,
        rolldownOptions: {
          input: `scripts/bench/page-${name}.ts`,
          output: { entryFileNames: `${name}.js` },
          // The table of routes names every page, and none is opened here.
          external: /\.vue$/,
        },
      },
    })
    writeFileSync(
      join(folder, `${name}.html`),
      `<!doctype html><div id="app"></div><script type="module" src="${name}.js"></script>`,
    )
  }
}

/** The app on a server of its own, a browser, and a list of what held. */
export async function openStage() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const [login, collector] = await prepareHomes(join(folder, 'data'))
  await buildPages(join(folder, 'pages'))
  const server = await buildServer({ dataDir: join(folder, 'data') })
  await server.register(serveFiles, { root: join(folder, 'pages'), prefix: '/bench/', decorateReply: false })
  const url = await server.listen({ port: 0 })
  // Else the backend does so after its first answers, and whatever is measured first is slower.
  await learnConcerns()
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args: ['--js-flags=--expose-gc'] })

  const stage = {
    url,
    broken: 0,

    /** A phone with the app not yet opened, whose user has agreed to the privacy terms. */
    async takePhone(options) {
      const phone = await browser.newContext({
        baseURL: url,
        viewport: { width: 390, height: 844 },
        deviceScaleFactor: 3,
        timezoneId: 'Asia/Shanghai',
        hasTouch: true,
        ...options,
      })
      await phone.addInitScript(() => localStorage.setItem('splash_privacy_consent_v1', '1'))
      const page = await phone.newPage()
      return { phone, page, cdp: await phone.newCDPSession(page) }
    },

    /** Who has very much of everything. */
    collector,

    /** From the next opening of the app on. */
    signIn: (page, as = login) =>
      page.evaluate(({ accessToken, refreshToken, expiresTime, userId }) => {
        const stored = { access_token: accessToken, refresh_token: refreshToken, token_expires_time: expiresTime }
        Object.assign(stored, { user_id: userId, is_logged_in: true, hasShowGuide: '1' })
        for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value))
      }, as),

    tell(what, value, limit, unit = '') {
      const holds = value <= limit
      if (!holds) stage.broken++
      const text = unit === 's' ? value.toFixed(2) : value.toFixed()
      console.log(`${holds ? '✓' : '✗'} ${what}: ${text} ${unit} (at most ${limit})`)
    },

    async close() {
      await browser.close()
      await server.close()
      rmSync(folder, { recursive: true })
    },
  }
  return stage
}
