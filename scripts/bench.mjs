// npm run bench: the promises about speed, measured against a bare page of the same framework in the same run.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, install, root } from './prepare.mjs'

install()
build()
const { ensureChromium } = await import('./chromium.mjs')
const { chromium } = await import('playwright-core')
const vite = await import('vite')
const { default: serveFiles } = await import('@fastify/static')
const { register } = await import('tsx/esm/api')
register()
const { buildServer } = await import('../backend/server.ts')

let failed = 0
function tell(what, value, limit, unit = '') {
  const holds = value <= limit
  if (!holds) failed++
  console.log(`${holds ? '✓' : '✗'} ${what}: ${value.toFixed(1)}${unit} (at most ${limit.toFixed(1)}${unit})`)
}
const median = (values) => values.toSorted((a, b) => a - b)[values.length >> 1]

// One process serves the app and, beside it, the pages to compare with.
const folder = mkdtempSync(join(tmpdir(), 'bench-'))
for (const name of ['bare', 'requests']) {
  await vite.build({
    configFile: false,
    root,
    logLevel: 'error',
    build: {
      outDir: folder,
      emptyOutDir: false,
      copyPublicDir: false,
      rolldownOptions: {
        input: `scripts/bench/${name}.ts`,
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
const server = await buildServer({ dataDir: mkdtempSync(join(tmpdir(), 'bench-data-')) })
await server.register(serveFiles, { root: folder, prefix: '/bench/', decorateReply: false })
const url = await server.listen({ port: 0 })
const browser = await chromium.launch({ executablePath: await ensureChromium(), args: ['--js-flags=--expose-gc'] })

async function open(path, consent = 1) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  await context.addInitScript((value) => localStorage.setItem('splash_privacy_consent_v1', value), String(consent))
  const page = await context.newPage()
  return { page, context, goto: () => page.goto(url + path) }
}

// JavaScript up to the home tab
{
  const { page, context, goto } = await open('/')
  const cdp = await context.newCDPSession(page)
  await cdp.send('Network.enable')
  const scripts = new Set()
  let bytes = 0
  cdp.on('Network.responseReceived', ({ requestId, type }) => type === 'Script' && scripts.add(requestId))
  cdp.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) bytes += encodedDataLength
  })
  await goto()
  await page.waitForURL('**/pages/index/index')
  await page.waitForTimeout(1000)
  tell('JavaScript up to the home tab', bytes / 1024, 90, ' KB')
  await context.close()
}

// First picture of the splash page
{
  const firstPaint = async (path) => {
    const { page, context, goto } = await open(path, 0)
    await goto()
    const time = await page.evaluate(
      () =>
        new Promise((resolve) =>
          new PerformanceObserver((list) => {
            const paint = list.getEntriesByName('first-contentful-paint')[0]
            if (paint) resolve(paint.startTime)
          }).observe({ type: 'paint', buffered: true }),
        ),
    )
    await context.close()
    return time
  }
  const splash = []
  const bare = []
  for (let i = 0; i < 15; i++) {
    bare.push(await firstPaint('/bench/bare.html'))
    splash.push(await firstPaint('/'))
  }
  console.log(`  first picture: ${median(splash).toFixed(0)} ms, bare page ${median(bare).toFixed(0)} ms`)
  tell('first picture of the splash page', median(splash) / median(bare), 1.5, ' × bare page')
}

// Opening and closing a page 200 times
{
  const { page, context, goto } = await open('/')
  await page.addInitScript(() => {
    const running = new Set()
    const { setInterval: start, clearInterval: stop } = window
    window.setInterval = (...args) => (running.add(start(...args)), [...running].at(-1))
    window.clearInterval = (id) => (running.delete(id), stop(id))
    window.countIntervals = () => running.size
  })
  await goto()
  await page.waitForURL('**/pages/index/index')
  const cdp = await context.newCDPSession(page)
  await cdp.send('Performance.enable')
  const openAndClose = async (times) => {
    for (let i = 0; i < times; i++) {
      await page.getByRole('button', { name: '登 录' }).click()
      await page.waitForURL('**/pages/login/login')
      await page.goBack()
      await page.waitForURL('**/pages/index/index')
    }
    await page.waitForTimeout(1000)
    for (let i = 0; i < 5; i++) await page.evaluate(() => window.gc())
    const { metrics } = await cdp.send('Performance.getMetrics')
    const of = (name) => metrics.find((metric) => metric.name === name).value
    return {
      heap: of('JSHeapUsedSize') / 1024,
      listeners: of('JSEventListeners'),
      intervals: await page.evaluate(() => window.countIntervals()),
    }
  }
  // The engine itself learns for a while: compiled code, strings, shapes.
  const before = await openAndClose(200)
  const after = await openAndClose(200)
  tell('memory that stays after 200 pages', after.heap - before.heap, 300, ' KB')
  tell('listeners left', after.listeners - before.listeners, 0)
  tell('intervals left', after.intervals - before.intervals, 0)
  await context.close()
}

// 1000 requests
{
  const { page, context, goto } = await open('/bench/requests.html')
  await goto()
  const { ours, bare } = await page.evaluate(() => window.measure())
  console.log(`  1000 requests: ${ours.toFixed(0)} ms, bare fetch ${bare.toFixed(0)} ms`)
  tell('overhead of a request', (ours / bare - 1) * 100, 10, ' %')
  await context.close()
}

await browser.close()
await server.close()
process.exit(failed ? 1 : 0)
