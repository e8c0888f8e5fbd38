/*
 * Starts the app under good and bad conditions: before consent, from a link or notification,
 * offline, with old caches, and with scripts that fail to load. The tests create these conditions
 * with Playwright routes, init scripts and the browser's Cache Storage, then check which page the
 * user ends up on. Order matters throughout, because a route or init script affects only what is
 * loaded after it was set. Tests that need the service worker wait until it controls the page
 * before they go offline or touch its cache.
 */
import type { Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { waitToAvoidDoubleTap, createPhone } from './phone'

const HOME = '**/pages/index/index'

test('a new user agrees to the privacy terms, sees the home tab, and is not asked again at the next start', async () => {
  const { page } = await createPhone({ isFirstStart: true })
  await page.goto('/')
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.waitForURL(HOME)
  await page.goto('/')
  await page.waitForURL(HOME)
  // Reaching the home page first makes this count meaningful, since count() does not wait for a
  // dialog that is still to come.
  expect(await page.getByText('温馨提示').count()).toBe(0)
})

test('a user who refuses the privacy terms on an iPhone, where apps can’t close themselves, can still agree', async () => {
  const { page } = await createPhone({ isFirstStart: true })
  // Must be set before goto, so that the app already finds the platform when its first script
  // runs.
  await page.addInitScript(() => (window.simulatedPhone = { platform: 'ios' }))
  await page.goto('/')
  await page.getByRole('button', { name: '不同意，退出应用' }).tap()
  // Refusing leads to a notice here. Once it is dismissed, the button for agreeing must still be
  // available.
  await page.getByRole('button', { name: '我知道了' }).tap()
  await page.getByRole('button', { name: '同意并继续' }).tap()
  await page.waitForURL(HOME)
})

test('the app sends no requests before the user has agreed to the privacy terms', async () => {
  const { page, phone } = await createPhone({ isFirstStart: true })
  const requests: string[] = []
  // Listens on the whole phone and before the first navigation, so that no early request is
  // missed.
  phone.on('request', (request) => request.url().includes('/app-api/') && requests.push(request.url()))
  await page.goto('/')
  // Waits for the dialog, so that the empty list describes an app that has started and not a blank
  // page.
  await page.getByText('温馨提示').waitFor()
  expect(requests).toEqual([])
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.waitForURL(HOME)
  // Shows that the filter does catch the app's requests. Without this, a wrong path in it would
  // let the empty check above pass for no reason.
  expect(requests).not.toEqual([])
})

test('a user who opens the app with a link must also agree first, and sees the button in landscape format too', async () => {
  const { page, phone } = await createPhone({ isFirstStart: true })
  const requests: string[] = []
  phone.on('request', (request) => request.url().includes('/app-api/') && requests.push(request.url()))
  await page.setViewportSize({ width: 667, height: 320 })
  await page.goto('/pagesE/share/share-receive/share-receive?shareCode=abc')
  const agreeButton = page.getByRole('button', { name: '同意并继续' })
  await agreeButton.waitFor()
  expect(requests).toEqual([])
  const { y, height } = (await agreeButton.boundingBox())!
  // The lower edge of the button must lie within the window: at y 270 and height 40 it ends at 310
  // and passes, at y 290 it ends at 330 and fails.
  expect(y + height).toBeLessThan(320)
  await agreeButton.tap()
  // After the consent, the page from the link must open, not the home tab.
  await page.getByText('接收分享').waitFor()
})

test('a user opens a page with a link, or the home tab if the page does not exist', async () => {
  const { page } = await createPhone()
  await page.goto('/pagesE/share/share-receive/share-receive?shareCode=abc')
  await page.getByText('接收分享').waitFor()
  // The page was opened directly, so there is no earlier page of the app to return to, and "back"
  // must lead to the home tab.
  await page.getByRole('button', { name: '返回' }).first().click()
  await page.waitForURL(HOME)
  await page.goto('/pages/nowhere')
  await page.waitForURL(HOME)
})

test('a user opens the app without a network, and sees all pictures', async () => {
  const { page, phone } = await createPhone()
  await page.goto('/')
  await page.waitForURL(HOME)
  // The controller is null until a service worker has taken over the page. Going offline before
  // that would leave nothing to answer the next load.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await phone.setOffline(true)
  await page.goto('/')
  await page.waitForURL(HOME)
  // Runs inside the page, so it can't use variables of the test. An image that is complete but has
  // no natural width could not be loaded.
  const findBrokenPictures = () =>
    [...document.images].filter((image) => image.complete && !image.naturalWidth).map(({ src }) => src)
  await page.getByRole('button', { name: '登 录' }).waitFor()
  // An image that is still loading is not complete and would slip through the search for broken
  // ones, so all have to finish first.
  await page.waitForFunction(() => [...document.images].every(({ complete }) => complete))
  expect(await page.evaluate(findBrokenPictures)).toEqual([])
  await page.goto('/pages/no-network/no-network')
  // The length is checked as well, because every() is true for an empty list and would end the
  // wait before any picture is drawn.
  await page.waitForFunction(() => document.images.length && [...document.images].every(({ complete }) => complete))
  expect(await page.evaluate(findBrokenPictures)).toEqual([])
})

test('a user who has left the app during the first download continues it later, without loading files again', async () => {
  const { page } = await createPhone()
  // Cache Storage belongs to the origin, so this page can fill the cache before the app is opened
  // at /.
  await page.goto('/agreement-view.html')
  await page.evaluate(async () => {
    // The dot in the pattern skips the opening quote: APP_VERSION = 'a1b2' gives a1b2, and so the
    // cache app-a1b2. The file has to go into the cache of the current version to count as already
    // downloaded.
    const [, version] = (await (await fetch('/sw.js')).text()).match(/APP_VERSION = .(\w+)/)!
    await (await caches.open(`app-${version}`)).put('/manifest.webmanifest', new Response('from before'))
  })
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  const cachedText = await page.evaluate(async () => (await caches.match('/manifest.webmanifest'))!.text())
  // A second download would have replaced this made-up text with the real manifest.
  expect(cachedText).toBe('from before')
})

test('a user gets the newer version if two versions of the app are cached on the phone', async () => {
  const { page } = await createPhone()
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  // Adds an older version to the cache, as after an update. It comes first, because the browser returns caches in the
  // order of their creation.
  await page.evaluate(async () => {
    const [name] = await caches.keys()
    const current = await caches.open(name)
    // Reads all responses before the cache is deleted. Creating it again after app-before is what
    // puts the current version second in the order.
    const files = await Promise.all((await current.keys()).map(async (key) => [key, await current.match(key)] as const))
    await caches.delete(name)
    await (await caches.open('app-before')).put('/', new Response('the version before'))
    const newCache = await caches.open(name)
    await Promise.all(files.map(([key, file]) => newCache.put(key, file!)))
  })
  await page.goto('/')
  // If the older cache answered, the page would be the plain text put in above, and the home URL
  // would never be reached.
  await page.waitForURL(HOME)
})

test('a user opens a page whose script was removed by an update, and gets the new version of the app', async () => {
  const { page, phone } = await createPhone()
  // Removes the service worker, as on a phone that uses http. The app is then not cached.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'serviceWorker', { value: undefined }))
  await page.goto('/')
  await page.waitForURL(HOME)
  // Both the route and the listener below use this flag. The script is missing until a new
  // document has loaded, so the sign-in page can open only after a restart.
  let isOld = true
  await page.route('**/assets/SignInPage-*.js', (route) => (isOld ? route.fulfill({ status: 404 }) : route.continue()))
  // Matches the root address alone. HTML that names a different first script is the sign of a new
  // version, while a document loaded under another path is still the real one.
  await page.route('/', (route) =>
    route.fulfill({ body: '<script type="module" src="/assets/index-new.js"></script>' }),
  )
  page.on('domcontentloaded', () => (isOld = false))
  await page.getByRole('button', { name: '登 录' }).click()
  await page.getByRole('textbox', { name: '手机号' }).waitFor()
  // Proves that the app was loaded again and did not get the script by repeating the request.
  expect(isOld).toBe(false)
})

test('a user opens a page whose script is missing, and gets the new version although an old one is cached', async () => {
  const { page } = await createPhone()
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.evaluate(async () => {
    const cache = await caches.open((await caches.keys()).find((name) => name.startsWith('app-'))!)
    const scriptRequest = (await cache.keys()).find(({ url }) => /SignInPage-.*js$/.test(url))!
    // Unlike cache.add, cache.put accepts an error response, so the cached version now answers
    // with 404 for this script.
    await cache.put(scriptRequest, new Response(null, { status: 404 }))
  })
  const newPageHtml = '<script type="module" src="/assets/index-new.js"></script>'
  await page.route('/', (route) => route.fulfill({ contentType: 'text/html', body: newPageHtml }))
  await page.getByRole('button', { name: '登 录' }).click()
  // A script element is never visible, so the default wait would time out.
  await page.locator('script[src="/assets/index-new.js"]').waitFor({ state: 'attached' })
  // This test has no real new version, so the app can't start. After a reload it starts with the cached version.
  await page.reload()
  await page.locator('#app .page').first().waitFor()
})

test('a user taps "retry" after a script could not be loaded, and the app restarts to load it', async () => {
  const { page, phone } = await createPhone()
  await phone.addInitScript(() => Object.defineProperty(navigator, 'serviceWorker', { value: undefined }))
  await page.goto('/')
  await page.waitForURL(HOME)
  // Stays true until a new document has loaded, so the script can't arrive by a mere repetition of
  // the request.
  let isStuck = true
  await page.route('**/assets/SignInPage-*.js', (route) => (isStuck ? route.abort() : route.continue()))
  await page.getByRole('button', { name: '登 录' }).click()
  const retryButton = page.getByRole('button', { name: '重试' })
  await retryButton.waitFor()
  // Without a network, the app must not restart, because then nothing at all would load.
  await page.route('/', (route) => route.abort())
  await retryButton.click()
  // The first retry meets a root address that can't be reached. The app must stay on the page and
  // offer the button again.
  await retryButton.waitFor()
  await page.unroute('/')
  // Added only after the failed retry, so it is the restart from the second one that frees the
  // script.
  page.on('domcontentloaded', () => (isStuck = false))
  await waitToAvoidDoubleTap(page)
  await retryButton.click()
  await page.getByRole('textbox', { name: '手机号' }).waitFor()
  expect(isStuck).toBe(false)
})

test('the app restarts by itself if it can’t load its first script or one that it needs without a tap', async () => {
  const { page, phone } = await createPhone({ signedInAs: '13800000001' })
  await phone.addInitScript(() => Object.defineProperty(navigator, 'serviceWorker', { value: undefined }))
  for (const scriptName of ['index', 'routes', 'chat-connection', 'GearSelector']) {
    let startCount = 0
    // The count is 1 during the first start, so the script is blocked. The restart raises it to 2
    // and the script gets through.
    await page.route(`**/assets/${scriptName}-*.js`, (route) => (startCount > 1 ? route.continue() : route.abort()))
    // Only navigation requests add 1; scripts and other files add 0.
    const countStart = (request: Request) => void (startCount += Number(request.isNavigationRequest()))
    page.on('request', countStart)
    await page.goto('/pagesG/pet-detail/pet-detail?spaceId=4')
    await expect.poll(() => startCount, { timeout: 20_000 }).toBe(2)
    await page.getByRole('heading', { name: '风扇控制' }).waitFor()
    // The listener and the route use the count of this round. Removing them leaves the next round
    // with only its own.
    page.off('request', countStart)
    await page.unrouteAll()
  }
})

test('a user taps a notification, sees its page, and returns to the home tab from there', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/')
  await page.waitForURL(HOME)
  // The payload is a JSON string within the message, so the app has to parse it to find the page
  // and its query.
  await page.evaluate(() =>
    window.simulatedPhone!.sendPushMessage!({
      type: 'click',
      data: { payload: '{"page":"/pagesF/message/message?title=小猫"}' },
    }),
  )
  // The browser percent-encodes 小猫 in the address, so the pattern leaves the query open.
  await page.waitForURL('**/pagesF/message/message?**')
  // After a reload, "back" must still lead to the home tab.
  await page.reload()
  await page.goBack()
  await page.waitForURL(HOME)
})
