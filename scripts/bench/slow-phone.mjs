import { median, simulateSlowPhone } from './phone-speed.mjs'

/** The results are medians of this number of runs. */
const RUNS = Number(process.env.RUNS || 7)

// ---- Functions that run in the page -----------------------------------------------------------------------------

/**
 * Clicks the menu button of the home tab until the menu opens. Resolves to the time in ms since the start of the page
 * load.
 */
const measureTimeUntilMenuOpens = () =>
  new Promise((resolve) => {
    function clickUntilMenuOpens() {
      const button = document.querySelector('.home-header [aria-expanded]')
      const { x, y, width, height } = button?.getBoundingClientRect() ?? {}
      const isOnTop = button?.contains(document.elementFromPoint(x + width / 2, y + height / 2))
      if (isOnTop) button.click()
      requestAnimationFrame(() =>
        button?.ariaExpanded === 'true' ? resolve(performance.now()) : clickUntilMenuOpens(),
      )
    }
    clickUntilMenuOpens()
  })

const measureFirstPaint = () =>
  new Promise((resolve) =>
    new PerformanceObserver((list) => {
      const paint = list.getEntriesByName('first-contentful-paint')[0]
      if (paint) resolve(paint.startTime)
    }).observe({ type: 'paint', buffered: true }),
  )

/** Opens a space from the home tab. Resolves to the time in ms until it shows the current brightness of its lamp. */
const measureSpaceOpening = (spaceName) =>
  new Promise((resolve) => {
    const start = performance.now()
    const spaceButton = [...document.querySelectorAll('.space .open')].find(
      (button) => button.textContent.trim() === spaceName,
    )
    spaceButton.click()
    function waitUntilBrightnessIsShown() {
      const card = document.querySelector('[aria-label="灯光控制"]')
      if (card?.textContent.includes('80%')) resolve(performance.now() - start)
      else requestAnimationFrame(waitUntilBrightnessIsShown)
    }
    waitUntilBrightnessIsShown()
  })

/** Sets `window.nextTap` to a promise of the time in ms between the next tap and the next frame after it. */
function startMeasuringNextTap() {
  window.nextTap = new Promise((resolve) =>
    new PerformanceObserver((list) => {
      const click = list.getEntriesByName('click')[0]
      if (click) resolve(click.duration)
    }).observe({ type: 'event', durationThreshold: 16 }),
  )
}

// -----------------------------------------------------------------------------------------------------------------

/**
 * Taps an element with touch events. The `tap()` of Playwright also runs code in the page, which would count as the
 * page's own time.
 */
async function tapElement(cdp, element) {
  await element.scrollIntoViewIfNeeded()
  // Waits until the page has stopped scrolling, as a user does.
  await new Promise((resolve) => setTimeout(resolve, 500))
  const { x, y, width, height } = await element.boundingBox()
  const point = { x: x + width / 2, y: y + height / 2 }
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point] })
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/**
 * Does what a typical user does, on an old phone with a slow network: opens the app, signs in, opens spaces and taps a
 * switch. Returns the time of each step in ms.
 */
async function measureOneRun({ createPhone, signIn }) {
  const { phone, page, cdp } = await createPhone()
  await simulateSlowPhone(cdp)
  const openPath = (path) => page.goto(path, { waitUntil: 'commit' })
  const times = {}

  await openPath('/bench/bare.html')
  times.bare = await page.evaluate(measureFirstPaint)

  await openPath('/')
  times.firstVisit = await page.evaluate(measureTimeUntilMenuOpens)
  times.firstPicture = await page.evaluate(measureFirstPaint)
  await page.waitForFunction(() => navigator.serviceWorker.controller)

  await signIn(page)
  await openPath('/')
  times.nextVisit = await page.evaluate(measureTimeUntilMenuOpens)

  // Users look at the home tab before they open a space. Meanwhile the app loads the code of the space page.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('/SpaceDetailPage')),
  )
  times.space = await page.evaluate(measureSpaceOpening, '客厅鱼缸')
  const lightCard = page.getByRole('region', { name: '灯光控制' })
  // The last cards of the page appear a second after the first ones.
  await page.waitForTimeout(2000)
  await page.evaluate(startMeasuringNextTap)
  await tapElement(cdp, lightCard.getByRole('switch'))
  times.tap = await page.evaluate(() => window.nextTap)
  await page.goBack()
  await lightCard.waitFor({ state: 'detached' })
  times.largeSpace = await page.evaluate(measureSpaceOpening, '南阳台小花园')
  await phone.close()
  return times
}

/** Measures how fast the app starts and opens spaces on a slow phone. */
export default async function measureTypicalUse(benchmark) {
  const runs = []
  for (let i = 0; i < RUNS; i++) runs.push(await measureOneRun(benchmark))
  function getMedianTime(step) {
    return median(runs.map((times) => times[step]))
  }
  console.log(
    `Times on a slow phone (medians of ${RUNS} runs). An empty page takes ${(getMedianTime('bare') / 1000).toFixed(2)} s:`,
  )
  benchmark.reportResult('  First visit, until the first picture', getMedianTime('firstPicture') / 1000, 1.3, 's')
  benchmark.reportResult(
    '  First visit, until the home tab responds to taps',
    getMedianTime('firstVisit') / 1000,
    2.2,
    's',
  )
  benchmark.reportResult(
    '  Second visit, until the home tab responds to taps',
    getMedianTime('nextVisit') / 1000,
    0.85,
    's',
  )
  benchmark.reportResult(
    '  First opening of a space, until it shows live values',
    getMedianTime('space') / 1000,
    1.8,
    's',
  )
  benchmark.reportResult('  Opening of a space with twelve devices', getMedianTime('largeSpace') / 1000, 2.5, 's')
  benchmark.reportResult('  Tap on a switch, until the next frame', getMedianTime('tap'), 50, 'ms')
}
