import type { Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { look, takePhone } from './phone'

const HOME = '**/pages/index/index'

test('a new user agrees, sees the app open, and is not asked again', async () => {
  const { page } = await takePhone({ isNew: true })
  await page.goto('/')
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.waitForURL(HOME)
  await page.goto('/')
  await page.waitForURL(HOME)
  expect(await page.getByText('温馨提示').count()).toBe(0)
})

test('whoever refuses on a phone that lets no app quit can still agree', async () => {
  const { page } = await takePhone({ isNew: true })
  await page.addInitScript(() => (window.simulatedPhone = { platform: 'ios' }))
  await page.goto('/')
  await page.getByRole('button', { name: '不同意，退出应用' }).tap()
  await page.getByRole('button', { name: '我知道了' }).tap()
  await page.getByRole('button', { name: '同意并继续' }).tap()
  await page.waitForURL(HOME)
})

test('nothing is sent before the user has agreed', async () => {
  const { page, phone } = await takePhone({ isNew: true })
  const calls: string[] = []
  phone.on('request', (call) => call.url().includes('/app-api/') && calls.push(call.url()))
  await page.goto('/')
  await page.getByText('温馨提示').waitFor()
  expect(calls).toEqual([])
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.waitForURL(HOME)
  expect(calls).not.toEqual([])
})

test('whoever enters by a link is asked first, also with the phone held sideways', async () => {
  const { page, phone } = await takePhone({ isNew: true })
  const calls: string[] = []
  phone.on('request', (call) => call.url().includes('/app-api/') && calls.push(call.url()))
  await page.setViewportSize({ width: 667, height: 320 })
  await page.goto('/pagesE/share/share-receive/share-receive?shareCode=abc')
  const agree = page.getByRole('button', { name: '同意并继续' })
  await agree.waitFor()
  expect(calls).toEqual([])
  const { y, height } = (await agree.boundingBox())!
  expect(y + height).toBeLessThan(320)
  await agree.tap()
  await page.getByText('接收分享').waitFor()
})

test('a link from outside opens its page, a page that does not exist the front door', async () => {
  const { page } = await takePhone()
  await page.goto('/pagesE/share/share-receive/share-receive?shareCode=abc')
  await page.getByText('接收分享').waitFor()
  await page.getByRole('button', { name: '返回' }).first().click()
  await page.waitForURL(HOME)
  await page.goto('/pages/nowhere')
  await page.waitForURL(HOME)
})

test('the app opens without a network, pictures and all', async () => {
  const { page, phone } = await takePhone()
  await page.goto('/')
  await page.waitForURL(HOME)
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await phone.setOffline(true)
  await page.goto('/')
  await page.waitForURL(HOME)
  const missing = () => [...document.images].filter((one) => one.complete && !one.naturalWidth).map(({ src }) => src)
  await page.getByRole('button', { name: '登 录' }).waitFor()
  await page.waitForFunction(() => [...document.images].every(({ complete }) => complete))
  expect(await page.evaluate(missing)).toEqual([])
  await page.goto('/pages/no-network/no-network')
  await page.waitForFunction(() => document.images.length && [...document.images].every(({ complete }) => complete))
  expect(await page.evaluate(missing)).toEqual([])
})

test('what a shorter visit has kept for a new version is not fetched again', async () => {
  const { page } = await takePhone()
  await page.goto('/agreement-view.html')
  await page.evaluate(async () => {
    const [, version] = (await (await fetch('/sw.js')).text()).match(/APP_VERSION = .(\w+)/)!
    await (await caches.open(`app-${version}`)).put('/manifest.webmanifest', new Response('from before'))
  })
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  const kept = await page.evaluate(async () => (await caches.match('/manifest.webmanifest'))!.text())
  expect(kept).toBe('from before')
})

test('of two versions kept on the phone the newer one opens', async () => {
  const { page } = await takePhone()
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  // As after an update: the version before is still there, and was there first.
  await page.evaluate(async () => {
    const [name] = await caches.keys()
    const current = await caches.open(name)
    const files = await Promise.all((await current.keys()).map(async (key) => [key, await current.match(key)] as const))
    await caches.delete(name)
    await (await caches.open('app-before')).put('/', new Response('the version before'))
    const again = await caches.open(name)
    await Promise.all(files.map(([key, file]) => again.put(key, file!)))
  })
  await page.goto('/')
  await page.waitForURL(HOME)
})

test('a page whose part went with an update opens in the new version', async () => {
  const { page, phone } = await takePhone()
  // Plain http keeps no copy on the phone.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'serviceWorker', { value: undefined }))
  await page.goto('/')
  await page.waitForURL(HOME)
  let isOld = true
  await page.route('**/assets/SignInPage-*.js', (route) => (isOld ? route.fulfill({ status: 404 }) : route.continue()))
  await page.route('/', (route) =>
    route.fulfill({ body: '<script type="module" src="/assets/index-new.js"></script>' }),
  )
  page.on('domcontentloaded', () => (isOld = false))
  await page.getByRole('button', { name: '登 录' }).click()
  await page.getByRole('textbox', { name: '手机号' }).waitFor()
  expect(isOld).toBe(false)
})

test('it does so past the copy on the phone', async () => {
  const { page } = await takePhone()
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.evaluate(async () => {
    const cache = await caches.open((await caches.keys()).find((name) => name.startsWith('app-'))!)
    const part = (await cache.keys()).find(({ url }) => /SignInPage-.*js$/.test(url))!
    await cache.put(part, new Response(null, { status: 404 }))
  })
  const newer = '<script type="module" src="/assets/index-new.js"></script>'
  await page.route('/', (route) => route.fulfill({ contentType: 'text/html', body: newer }))
  await page.getByRole('button', { name: '登 录' }).click()
  await page.locator('script[src="/assets/index-new.js"]').waitFor({ state: 'attached' })
  // It cannot start. The next try brings the one that can.
  await page.reload()
  await page.locator('#app .page').first().waitFor()
})

test('code that a browser never asks for again comes with a new start', async () => {
  const { page, phone } = await takePhone()
  await phone.addInitScript(() => Object.defineProperty(navigator, 'serviceWorker', { value: undefined }))
  await page.goto('/')
  await page.waitForURL(HOME)
  let isStuck = true
  await page.route('**/assets/SignInPage-*.js', (route) => (isStuck ? route.abort() : route.continue()))
  await page.getByRole('button', { name: '登 录' }).click()
  const retry = page.getByRole('button', { name: '重试' })
  await retry.waitFor()
  // Without a network nothing would come in its place.
  await page.route('/', (route) => route.abort())
  await retry.click()
  await retry.waitFor()
  await page.unroute('/')
  page.on('domcontentloaded', () => (isStuck = false))
  await look(page)
  await retry.click()
  await page.getByRole('textbox', { name: '手机号' }).waitFor()
  expect(isStuck).toBe(false)
})

test('code that nobody has tapped for comes with a new start, too, and so does the first file', async () => {
  const { page, phone } = await takePhone({ signedInAs: '13800000001' })
  await phone.addInitScript(() => Object.defineProperty(navigator, 'serviceWorker', { value: undefined }))
  for (const part of ['index', 'routes', 'chat-connection', 'GearSelector']) {
    let starts = 0
    await page.route(`**/assets/${part}-*.js`, (route) => (starts > 1 ? route.continue() : route.abort()))
    const count = (request: Request) => void (starts += Number(request.isNavigationRequest()))
    page.on('request', count)
    await page.goto('/pagesG/pet-detail/pet-detail?spaceId=4')
    await expect.poll(() => starts, { timeout: 20_000 }).toBe(2)
    await page.getByRole('heading', { name: '风扇控制' }).waitFor()
    page.off('request', count)
    await page.unrouteAll()
  }
})

test('a tapped notification opens its page over the home tab', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/')
  await page.waitForURL(HOME)
  await page.evaluate(() =>
    window.simulatedPhone!.push!({ type: 'click', data: { payload: '{"page":"/pagesF/message/message?title=小猫"}' } }),
  )
  await page.waitForURL('**/pagesF/message/message?**')
  // A reload keeps the pages below it.
  await page.reload()
  await page.goBack()
  await page.waitForURL(HOME)
})
