import { median, slowDown } from './phone-speed.mjs'

const RUNS = Number(process.env.RUNS || 7)

// ---- These run in the page --------------------------------------------------------------------------------------

/** Resolves with the time since the address was opened, once a tap on the home tab's menu button opens the menu. */
const homeAnswers = () =>
  new Promise((done) => {
    function look() {
      const button = document.querySelector('.home-header [aria-expanded]')
      const { x, y, width, height } = button?.getBoundingClientRect() ?? {}
      const isOnTop = button?.contains(document.elementFromPoint(x + width / 2, y + height / 2))
      if (isOnTop) button.click()
      requestAnimationFrame(() => (button?.ariaExpanded === 'true' ? done(performance.now()) : look()))
    }
    look()
  })

const firstPaint = () =>
  new Promise((done) =>
    new PerformanceObserver((list) => {
      const paint = list.getEntriesByName('first-contentful-paint')[0]
      if (paint) done(paint.startTime)
    }).observe({ type: 'paint', buffered: true }),
  )

/** Taps a space on the home tab. Resolves with the time until its light card shows what the device says. */
const spaceIsLive = (name) =>
  new Promise((done) => {
    const start = performance.now()
    const open = [...document.querySelectorAll('.space .open')].find((button) => button.textContent.trim() === name)
    open.click()
    function look() {
      const card = document.querySelector('[aria-label="灯光控制"]')
      if (card?.textContent.includes('80%')) done(performance.now() - start)
      else requestAnimationFrame(look)
    }
    look()
  })

/** From now on `window.nextTap` waits for the time from the next tap to the frame that answers it. */
function watchTap() {
  window.nextTap = new Promise((done) =>
    new PerformanceObserver((list) => {
      const click = list.getEntriesByName('click')[0]
      if (click) done(click.duration)
    }).observe({ type: 'event', durationThreshold: 16 }),
  )
}

// -----------------------------------------------------------------------------------------------------------------

/** A finger's tap. What playwright does around one of its own would count as the page's. */
async function touch(cdp, target) {
  await target.scrollIntoViewIfNeeded()
  // Nobody hits a switch before it stands still.
  await new Promise((resolve) => setTimeout(resolve, 500))
  const { x, y, width, height } = await target.boundingBox()
  const point = { x: x + width / 2, y: y + height / 2 }
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point] })
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/** One person's way on an old phone with a slow network. */
async function walk({ takePhone, signIn }) {
  const { phone, page, cdp } = await takePhone()
  await slowDown(cdp)
  const open = (address) => page.goto(address, { waitUntil: 'commit' })
  const times = {}

  await open('/bench/bare.html')
  times.bare = await page.evaluate(firstPaint)

  await open('/')
  times.firstVisit = await page.evaluate(homeAnswers)
  times.firstPicture = await page.evaluate(firstPaint)
  await page.waitForFunction(() => navigator.serviceWorker.controller)

  await signIn(page)
  await open('/')
  times.nextVisit = await page.evaluate(homeAnswers)

  // Somebody looks at the home tab first; meanwhile the phone fetches what comes next.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('/SpaceDetailPage')),
  )
  times.space = await page.evaluate(spaceIsLive, '客厅鱼缸')
  const lightCard = page.getByRole('region', { name: '灯光控制' })
  // The last cards come a second after the first.
  await page.waitForTimeout(2000)
  await page.evaluate(watchTap)
  await touch(cdp, lightCard.getByRole('switch'))
  times.tap = await page.evaluate(() => window.nextTap)
  await page.goBack()
  await lightCard.waitFor({ state: 'detached' })
  times.largeSpace = await page.evaluate(spaceIsLive, '南阳台小花园')
  await phone.close()
  return times
}

export default async function (stage) {
  const runs = []
  for (let i = 0; i < RUNS; i++) runs.push(await walk(stage))
  const of = (name) => median(runs.map((times) => times[name]))
  console.log(`On a slow phone, medians of ${RUNS}; a bare page is there after ${(of('bare') / 1000).toFixed(2)} s`)
  stage.tell('  first visit: something to see', of('firstPicture') / 1000, 1.3, 's')
  stage.tell('  first visit: home answers a tap', of('firstVisit') / 1000, 2.2, 's')
  stage.tell('  next visit: home answers a tap', of('nextVisit') / 1000, 0.85, 's')
  stage.tell('  first opening of a space: live values', of('space') / 1000, 1.8, 's')
  stage.tell('  a space with twelve devices', of('largeSpace') / 1000, 2.5, 's')
  stage.tell('  tap on a switch: first frame', of('tap'), 50, 'ms')
}
