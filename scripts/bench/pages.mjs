import { median, slowDown } from './phone-speed.mjs'
import { MANY_PHOTOS } from './homes.ts'

const RUNS = Number(process.env.RUNS || 3)

const SPACE = '/pagesG/pet-detail/pet-detail?spaceId=4'
const HISTORY = '/pagesC/device/history-data/history-data?spaceId=4'

/** ms until a page has its content. The network of the slow phone takes 560 of them for each answer. */
const ONE_ANSWER = 950
/** For pages that know only from the first answer what else to ask for. */
const TWO_ANSWERS = 1900

/**
 * Pages by their address, each with what it shows once its content is there: a selector, and a text in what it finds.
 * Then how long it may take.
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
  '/pagesD/knowledge/category-list/category-list': ['', '神仙鱼', TWO_ANSWERS],
  '/pagesB/user/family/family': ['', '年糕的饭碗', TWO_ANSWERS],
}

/** The same for somebody with 30 spaces, 200 devices and 3000 photos. */
const FULL_PAGES = {
  '/pagesD/space/my-space/my-space': ['article', '又一个缸'],
  '/pagesC/device/my-devices/my-devices': ['article', '管家2199'],
  [`/pagesD/pet/pet-memory/pet-memory?petId=${MANY_PHOTOS}`]: ['[aria-label="照片 1"]', '', TWO_ANSWERS],
}

/** Nobody comes to these from the home tab, but from another page. */
const WAYS = { [HISTORY]: SPACE }

/** ms that somebody looks at a page before the next tap. */
const LOOK = 2000

// ---- These run in the page --------------------------------------------------------------------------------------

/** Opens a page as a tapped notification does. Resolves with the time until its content is there. */
const openPage = ([page, [selector, text]]) =>
  new Promise((done, fail) => {
    // The app lets the phone finish its own animation first.
    const start = performance.now() + 300
    window.simulatedPhone.push({ type: 'click', data: { payload: JSON.stringify({ page }) } })
    function look() {
      const isOpen = page.startsWith(location.pathname)
      const top = isOpen && document.querySelector('.pages > .page:not([inert])')
      const found = top ? (selector ? [...top.querySelectorAll(selector)] : [top]) : []
      if (found.some((one) => one.textContent.includes(text))) done(performance.now() - start)
      else if (performance.now() - start > 20_000) fail(new Error(`${page} shows no ${selector} with "${text}"`))
      else requestAnimationFrame(look)
    }
    look()
  })

/** Resolves with the longest time between two frames while the page scrolls down. */
const scrollDown = () =>
  new Promise((done) => {
    const hidden = ({ scrollHeight, clientHeight }) => scrollHeight - clientHeight
    const [page] = [...document.querySelectorAll('.pages > .page:not([inert]) *')]
      .filter((one) => /auto|scroll/.test(getComputedStyle(one).overflowY))
      .sort((one, other) => hidden(other) - hidden(one))
    const frames = []
    let last = performance.now()
    function scroll() {
      const now = performance.now()
      frames.push(now - last)
      last = now
      page.scrollTop += 60
      if (frames.length < 120) requestAnimationFrame(scroll)
      else done(Math.max(...frames.slice(2)))
    }
    requestAnimationFrame(scroll)
  })

// -----------------------------------------------------------------------------------------------------------------

async function measure({ takePhone, signIn }, pages, user) {
  const { phone, page, cdp } = await takePhone()
  await page.goto('/')
  await signIn(page, user)
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.waitForLoadState('networkidle')
  await slowDown(cdp)
  const times = { opening: {}, scrolling: {} }
  for (const entry of Object.entries(pages)) {
    const [address] = entry
    const way = WAYS[address]
    await page.waitForTimeout(LOOK)
    if (way) await page.evaluate(openPage, [way, pages[way]])
    if (way) await page.waitForTimeout(LOOK)
    times.opening[address] = await page.evaluate(openPage, entry)
    if (user) await page.waitForTimeout(LOOK)
    if (user) times.scrolling[address] = await page.evaluate(scrollDown)
    if (way) await page.goBack()
    await page.goBack()
    await page.waitForURL('**/pages/index/index')
  }
  await phone.close()
  return times
}

export default async function (stage) {
  const [usual, full] = [[], []]
  for (let i = 0; i < RUNS; i++) {
    usual.push(await measure(stage, PAGES))
    full.push(await measure(stage, FULL_PAGES, stage.collector))
  }
  const tell = (runs, limitOf) => {
    for (const address of Object.keys(runs[0]))
      stage.tell(`  ${address.split('/').at(-1)}`, median(runs.map((run) => run[address])), limitOf(address), 'ms')
  }
  const openings = (runs) => runs.map(({ opening }) => opening)
  console.log(`Pages on a slow phone, from the tap to their content, medians of ${RUNS}`)
  tell(openings(usual), (address) => PAGES[address][2] ?? ONE_ANSWER)
  console.log('The same with 30 spaces, 200 devices and 3000 photos')
  tell(openings(full), (address) => FULL_PAGES[address][2] ?? ONE_ANSWER)
  console.log('Their longest frame while they scroll')
  tell(
    full.map(({ scrolling }) => scrolling),
    () => 34,
  )
}
