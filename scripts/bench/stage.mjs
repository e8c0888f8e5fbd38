import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import serveFiles from '@fastify/static'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { conversationsOf } from '../../backend/chat/conversations.ts'
import { XIAOLIN } from '../../backend/users/accounts.ts'
import { DEVICES, homesOf } from '../../backend/spaces/homes.ts'
import { BALCONY, MAIN_TANK } from '../../backend/spaces/sample-homes.ts'
import { buildServer } from '../../backend/server.ts'
import { sessionsOf } from '../../backend/users/sessions.ts'
import { Store } from '../../backend/core/store.ts'
import { ensureChromium } from '../chromium.mjs'
import { root } from '../prepare.mjs'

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

/** Twelve devices more, all in one space, a chat of 5000 messages, and somebody signed in to whom they belong. */
async function prepareHome(dataDir) {
  const store = new Store(dataDir)
  const devices = store.open(DEVICES)
  const { id, ...tank } = devices.get(MAIN_TANK)
  for (let i = 10; i < 22; i++) {
    devices.add({ ...tank, id: id.slice(0, -2) + i, name: `管家${i}` })
    homesOf(store).bind(BALCONY, 1, id.slice(0, -2) + i)
  }
  const talk = conversationsOf(store)
  const [chat] = talk.of(XIAOLIN)
  for (let i = 0; i < 2500; i++) {
    const message = { content: `第${i}次问你：今天过得怎么样？`, messageType: 'TEXT' }
    talk.say(chat, { ...message, senderType: 'USER', senderId: XIAOLIN })
    const answer = '在阳光里躺着，'.repeat(1 + (i % 6))
    talk.say(chat, { ...message, content: answer, senderType: 'PET', senderId: chat.petIds[0] })
  }
  const login = sessionsOf(store).start(XIAOLIN)
  await store.close()
  return login
}

/** The app on a server of its own, a browser, and a list of what held. */
export async function openStage() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const login = await prepareHome(join(folder, 'data'))
  await buildPages(join(folder, 'pages'))
  const server = await buildServer({ dataDir: join(folder, 'data') })
  await server.register(serveFiles, { root: join(folder, 'pages'), prefix: '/bench/', decorateReply: false })
  const url = await server.listen({ port: 0 })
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

    /** From the next opening of the app on. */
    signIn: (page) =>
      page.evaluate(({ accessToken, refreshToken, expiresTime, userId }) => {
        const stored = { access_token: accessToken, refresh_token: refreshToken, token_expires_time: expiresTime }
        Object.assign(stored, { user_id: userId, is_logged_in: true, hasShowGuide: '1' })
        for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value))
      }, login),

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
