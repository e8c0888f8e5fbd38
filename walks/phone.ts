import { readFileSync } from 'node:fs'
import { chromium, devices, type Browser, type BrowserContext, type Page } from 'playwright-core'
import { afterAll, beforeAll, onTestFinished } from 'vitest'
import { startBackend } from '../backend/testing'
import { findChromium } from '../scripts/chromium.mjs'

/** For whatever the page has to do: on a busy machine the service worker alone may take half of it. */
const PATIENCE = 45_000

/** A backend of its own for the walks of one file, with the sample content. */
export let backend: Awaited<ReturnType<typeof startBackend>>
let browser: Browser

beforeAll(async () => {
  backend = await startBackend()
  browser = await chromium.launch({ executablePath: findChromium() })
})
afterAll(async () => {
  await browser?.close()
  await backend?.stop()
})

export interface PhoneOptions {
  /** Mobile number of the user who is signed in already. */
  signedInAs?: string
  /** The user has not yet agreed to anything. */
  isNew?: boolean
}

/** A phone in a person's hand, with the app not yet opened. */
export async function takePhone(options: PhoneOptions = {}): Promise<{ page: Page; phone: BrowserContext }> {
  const phone = await browser.newContext({
    ...devices['Pixel 7'],
    baseURL: backend.url,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  const stored: Record<string, unknown> = {}
  if (!options.isNew) stored.splash_privacy_consent_v1 = 1
  if (options.signedInAs) {
    const login = await backend.signIn(options.signedInAs)
    Object.assign(stored, {
      access_token: login.accessToken,
      refresh_token: login.refreshToken,
      token_expires_time: login.expiresTime,
      user_id: login.userId,
      is_logged_in: true,
    })
  }
  // Once: what the app changes later must stay changed after a reload.
  await phone.addInitScript((values) => {
    if (localStorage.length) return
    for (const [key, value] of Object.entries(values)) localStorage.setItem(key, JSON.stringify(value))
  }, stored)
  // A person looks at the page that a tap has opened: whatever comes sooner the app takes for the rest of a double tap.
  await phone.addInitScript(() => {
    let tappedAt = -Infinity
    addEventListener('click', () => (tappedAt = performance.now()), true)
    const open = history.pushState.bind(history)
    history.pushState = (...entry) => {
      open(...entry)
      const { style } = document.documentElement
      style.pointerEvents = 'none'
      setTimeout(() => (style.pointerEvents = ''), tappedAt + 500 - performance.now())
    }
  })
  const page = await phone.newPage()
  page.setDefaultTimeout(PATIENCE)
  // Something that the backend's policy for pages does not let in: see `backend/core/site.ts`.
  page.on('console', (line) => {
    if (line.text().includes('Content Security Policy')) throw new Error(line.text())
  })
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await page.screenshot({ path: `test-results/${Date.now()}.png` }).catch(() => {})
    // The next try begins where this one did.
    if (task.result?.state === 'fail') await backend.control('reset', {})
    // Put away, so that it no longer talks to the backend.
    await phone.close()
  })
  return { page, phone }
}

/** What the devices were told so far: the last digits of the device, what, and how. */
export async function deviceOrders() {
  const calls = (await backend.control('requests')) as { path: string; body: Record<string, unknown> }[]
  return calls.flatMap(({ path, body }) => {
    const [, deviceId, what] = /(\d+)\/(property\/set|function\/\w+)$/.exec(path) ?? []
    if (!deviceId) return []
    const device = deviceId.slice(-4)
    return [what === 'property/set' ? [device, body.propertyId, body.value] : [device, what.split('/')[1], body]]
  })
}

/** The photos that the user picks next, such as 'moment/sofa' of the samples. */
export function pick(page: Page, ...names: string[]) {
  const files = names.map((name) => readFileSync(`public/static/sample/${name}.jpg`, 'base64'))
  return page.evaluate((files) => {
    const bytes = (text: string) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
    window.simulatedPhone!.picks = files.map(
      (file, place) => new File([bytes(file)], `${place}.jpg`, { type: 'image/jpeg' }),
    )
  }, files)
}

/** Before tapping what has just opened or come back to light: what comes sooner the app takes for a double tap. */
export const look = (page: Page) => page.waitForTimeout(500)

/** A button on the page in front: the one beneath may have the same, and is still there while the next slides in. */
export const buttonInFront = (page: Page) => (name: string | RegExp) =>
  page.locator('.page:not([inert])').getByRole('button', { name, exact: true }).last()
