/** What stays behind when a page is opened and closed many times. */
export default async function ({ takePhone, tell }) {
  const { phone, page, cdp } = await takePhone()
  await page.addInitScript(() => {
    const running = new Set()
    const { setInterval: start, clearInterval: stop } = window
    window.setInterval = (...args) => (running.add(start(...args)), [...running].at(-1))
    window.clearInterval = (id) => (running.delete(id), stop(id))
    window.countIntervals = () => running.size
  })
  await page.goto('/')
  await page.waitForURL('**/pages/index/index')
  await cdp.send('Performance.enable')

  async function openAndClose(times) {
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
  tell('memory that stays after 200 pages', after.heap - before.heap, 300, 'KB')
  tell('listeners left', after.listeners - before.listeners, 0)
  tell('intervals left', after.intervals - before.intervals, 0)
  await phone.close()
}
