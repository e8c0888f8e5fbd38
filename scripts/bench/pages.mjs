import { median, simulateSlowPhone } from './phone-speed.mjs'
import { PLANT_WITH_MANY_PHOTOS } from './sample-data.ts'

/** The results are medians of this number of runs. */
const RUNS = Number(process.env.RUNS || 3)

const SPACE = '/pagesG/pet-detail/pet-detail?spaceId=4'
const HISTORY = '/pagesC/device/history-data/history-data?spaceId=4'

/**
 * Limit in ms for a page that needs one request before it can show its content. The simulated network alone takes 560
 * ms for each request.
 */
const ONE_REQUEST_LIMIT = 950
/** Limit in ms for a page that needs data from its first request to send a second one. */
const TWO_REQUESTS_LIMIT = 1900

/**
 * The pages to measure, by their paths. A page has loaded when an element that matches the CSS selector contains the
 * text. An empty selector means the whole page. The third value is the limit in ms, by default `ONE_REQUEST_LIMIT`.
 */
const PAGES = {
  [SPACE]: ['[aria-label="灯光控制"]', '80%'],
  [HISTORY]: ['[role=img] svg path[fill=none][stroke-width="2"]', ''],
  '/pagesC/device/my-devices/my-devices': ['article', '管家1011'],
  '/pagesD/space/my-space/my-space': ['article', '客厅鱼缸'],
  '/pagesB/user/points/detail': ['time', ''],
  '/pagesD/pet/pet-info/pet-info': ['', '中华田园猫'],
  '/pagesD/pet/pet-memory/pet-memory?petId=3': ['', '成长轨迹'],
  '/pagesD/pet/growth-track/growth-track?petId=3': ['', '毛线球'],
  '/pagesD/knowledge/category-list/category-list': ['', '神仙鱼', TWO_REQUESTS_LIMIT],
  '/pagesB/user/family/family': ['', '年糕的饭碗', TWO_REQUESTS_LIMIT],
}

/** Like `PAGES`, but for a user with 30 spaces, 200 devices and 3000 photos. */
const COLLECTOR_PAGES = {
  '/pagesD/space/my-space/my-space': ['article', '又一个缸'],
  '/pagesC/device/my-devices/my-devices': ['article', '管家2199'],
  [`/pagesD/pet/pet-memory/pet-memory?petId=${PLANT_WITH_MANY_PHOTOS}`]: [
    '[aria-label="照片 1"]',
    '',
    TWO_REQUESTS_LIMIT,
  ],
}

/** Pages that users can't open from the home tab, each with the page from which they open it. */
const PREVIOUS_PAGES = { [HISTORY]: SPACE }

/** Time in ms for which a user looks at a page before the next tap. */
const LOOKING_TIME = 2000

// ---- Functions that run in the page -----------------------------------------------------------------------------

/**
 * Simulates a tap on a push notification, which opens a page. Resolves to the time in ms until the page shows its
 * content.
 */
const measurePageOpening = ([path, [selector, text]]) =>
  new Promise((resolve, reject) => {
    // Leaves out the first 300 ms, because after a tap on a notification the app waits for an animation of the phone.
    const start = performance.now() + 300
    window.simulatedPhone.sendPushMessage({ type: 'click', data: { payload: JSON.stringify({ page: path }) } })
    function waitForContent() {
      const isOpen = path.startsWith(location.pathname)
      const topPage = isOpen && document.querySelector('.pages > .page:not([inert])')
      const elements = topPage ? (selector ? [...topPage.querySelectorAll(selector)] : [topPage]) : []
      if (elements.some((element) => element.textContent.includes(text))) resolve(performance.now() - start)
      else if (performance.now() - start > 20_000) reject(new Error(`${path} shows no ${selector} with "${text}"`))
      else requestAnimationFrame(waitForContent)
    }
    waitForContent()
  })

/** Scrolls the page down. Resolves to the longest time in ms between two frames. */
const measureScrolling = () =>
  new Promise((resolve) => {
    const getScrollableHeight = ({ scrollHeight, clientHeight }) => scrollHeight - clientHeight
    const [page] = [...document.querySelectorAll('.pages > .page:not([inert]) *')]
      .filter((element) => /auto|scroll/.test(getComputedStyle(element).overflowY))
      .sort((element, otherElement) => getScrollableHeight(otherElement) - getScrollableHeight(element))
    const frameTimes = []
    let lastFrameAt = performance.now()
    function scrollOneStep() {
      const now = performance.now()
      frameTimes.push(now - lastFrameAt)
      lastFrameAt = now
      page.scrollTop += 60
      if (frameTimes.length < 120) requestAnimationFrame(scrollOneStep)
      else resolve(Math.max(...frameTimes.slice(2)))
    }
    requestAnimationFrame(scrollOneStep)
  })

// -----------------------------------------------------------------------------------------------------------------

/** Opens the pages one after the other on a new phone. Returns the times for opening and scrolling, by path. */
async function measurePages({ createPhone, signIn }, pages, login) {
  const { phone, page, cdp } = await createPhone()
  await page.goto('/')
  await signIn(page, login)
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.waitForLoadState('networkidle')
  await simulateSlowPhone(cdp)
  const times = { opening: {}, scrolling: {} }
  for (const entry of Object.entries(pages)) {
    const [path] = entry
    const previousPage = PREVIOUS_PAGES[path]
    await page.waitForTimeout(LOOKING_TIME)
    if (previousPage) await page.evaluate(measurePageOpening, [previousPage, pages[previousPage]])
    if (previousPage) await page.waitForTimeout(LOOKING_TIME)
    times.opening[path] = await page.evaluate(measurePageOpening, entry)
    if (login) await page.waitForTimeout(LOOKING_TIME)
    if (login) times.scrolling[path] = await page.evaluate(measureScrolling)
    if (previousPage) await page.goBack()
    await page.goBack()
    await page.waitForURL('**/pages/index/index')
  }
  await phone.close()
  return times
}

/** Measures how long the most important pages take to open, and how smoothly they scroll. */
export default async function measureMainPages(benchmark) {
  const [normalRuns, collectorRuns] = [[], []]
  for (let i = 0; i < RUNS; i++) {
    normalRuns.push(await measurePages(benchmark, PAGES))
    collectorRuns.push(await measurePages(benchmark, COLLECTOR_PAGES, benchmark.collectorLogin))
  }
  const reportMedianTimes = (runs, getLimitForPath) => {
    for (const path of Object.keys(runs[0]))
      benchmark.reportResult(`  ${path}`, median(runs.map((run) => run[path])), getLimitForPath(path), 'ms')
  }
  const getOpeningTimes = (runs) => runs.map(({ opening }) => opening)
  console.log(`Time from the tap to the content of a page, on a slow phone (medians of ${RUNS} runs):`)
  reportMedianTimes(getOpeningTimes(normalRuns), (path) => PAGES[path][2] ?? ONE_REQUEST_LIMIT)
  console.log('The same for a user with 30 spaces, 200 devices and 3000 photos:')
  reportMedianTimes(getOpeningTimes(collectorRuns), (path) => COLLECTOR_PAGES[path][2] ?? ONE_REQUEST_LIMIT)
  console.log('Longest time between two frames while these pages scroll:')
  reportMedianTimes(
    collectorRuns.map(({ scrolling }) => scrolling),
    () => 34,
  )
}
