import { readFileSync } from 'node:fs'
import { chromium, devices, type Browser, type BrowserContext, type Page } from 'playwright-core'
import { afterAll, beforeAll, onTestFinished, type TestContext } from 'vitest'
import { startBackend } from '../backend/testing'
import { findChromium } from '../scripts/chromium.mjs'

/**
 * Time limit in ms for each step of a test. On a busy machine, the start of the service worker alone takes half of it.
 */
const STEP_TIMEOUT = 45_000

/** The backend for the tests of a file, with the sample content. Each test file starts its own. */
export let backend: Awaited<ReturnType<typeof startBackend>>
let browser: Browser

async function startBackendAndBrowser() {
  backend = await startBackend()
  browser = await chromium.launch({ executablePath: findChromium() })
}
async function stopBrowserAndBackend() {
  await browser?.close()
  await backend?.stop()
}
beforeAll(startBackendAndBrowser)
afterAll(stopBrowserAndBackend)

export interface PhoneOptions {
  /** Mobile number of a user. The phone starts with this user signed in. */
  signedInAs?: string
  /** Whether the user still has to agree to the privacy terms, as at the first start of the app. */
  isFirstStart?: boolean
}

/** Opens a browser window that behaves like a phone. The test then opens the app with `page.goto()`. */
export async function createPhone(options: PhoneOptions = {}): Promise<{ page: Page; phone: BrowserContext }> {
  const phone = await browser.newContext({
    ...devices['Pixel 7'],
    baseURL: backend.url,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  const storedValues: Record<string, unknown> = {}
  if (!options.isFirstStart) storedValues.splash_privacy_consent_v1 = 1
  if (options.signedInAs) {
    const login = await backend.signIn(options.signedInAs)
    Object.assign(storedValues, {
      access_token: login.accessToken,
      refresh_token: login.refreshToken,
      token_expires_time: login.expiresTime,
      user_id: login.userId,
      is_logged_in: true,
    })
  }
  // Writes the values only into an empty storage, because this script also runs after each reload and must not
  // overwrite what the app has stored.
  await phone.addInitScript((values) => {
    if (localStorage.length) return
    for (const [key, value] of Object.entries(values)) localStorage.setItem(key, JSON.stringify(value))
  }, storedValues)
  // Blocks taps for half a second after a tap has opened a page, because the app would ignore them as part of a double
  // tap.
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
  page.setDefaultTimeout(STEP_TIMEOUT)
  // Fails if a page loads something that the Content Security Policy in `backend/core/site.ts` forbids.
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) throw new Error(message.text())
  })
  async function cleanUpAfterTest({ task }: TestContext) {
    if (task.result?.state === 'fail') await page.screenshot({ path: `test-results/${Date.now()}.png` }).catch(() => {})
    // Removes the changes of a failed test, because it will be repeated.
    if (task.result?.state === 'fail') await backend.callTestRoute('reset', {})
    // Closes the browser window, so that it sends no more requests to the backend.
    await phone.close()
  }
  onTestFinished(cleanUpAfterTest)
  return { page, phone }
}

/**
 * Returns all commands that devices have received: the last four digits of the device's id, the property or function,
 * and its value or parameters.
 */
export async function getCommandsSentToDevices() {
  const requests = (await backend.callTestRoute('requests')) as { path: string; body: Record<string, unknown> }[]
  return requests.flatMap(({ path, body }) => {
    const [, deviceId, commandPath] = /(\d+)\/(property\/set|function\/\w+)$/.exec(path) ?? []
    if (!deviceId) return []
    const device = deviceId.slice(-4)
    return [
      commandPath === 'property/set'
        ? [device, body.propertyId, body.value]
        : [device, commandPath.split('/')[1], body],
    ]
  })
}

/**
 * Sets the photos that the app gets when the user chooses photos next. `pictureNames` are sample pictures, such as
 * "moment/sofa".
 */
export function setPhotosToPick(page: Page, ...pictureNames: string[]) {
  const files = pictureNames.map((name) => readFileSync(`public/static/sample/${name}.jpg`, 'base64'))
  return page.evaluate((files) => {
    const decodeBase64 = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
    window.simulatedPhone!.picks = files.map(
      (file, index) => new File([decodeBase64(file)], `${index}.jpg`, { type: 'image/jpeg' }),
    )
  }, files)
}

/** Waits half a second. The app would ignore a tap that follows sooner, as part of a double tap. */
export const waitToAvoidDoubleTap = (page: Page) => page.waitForTimeout(500)

/**
 * Returns a function that finds a button by its name, but only on the visible page. Pages below it may have a button
 * with the same name.
 */
export const createButtonFinder = (page: Page) => (name: string | RegExp) =>
  page.locator('.page:not([inert])').getByRole('button', { name, exact: true }).last()
