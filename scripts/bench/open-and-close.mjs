/**
 * Checks for leaks: opens and closes a page many times, and measures how much memory, how many event listeners and how
 * many running intervals remain.
 */
export default async function measureLeaks({ createPhone, reportResult }) {
  const { phone, page, cdp } = await createPhone()
  await page.addInitScript(() => {
    const runningIntervals = new Set()
    const { setInterval: originalSetInterval, clearInterval: originalClearInterval } = window
    window.setInterval = (...args) => (runningIntervals.add(originalSetInterval(...args)), [...runningIntervals].at(-1))
    window.clearInterval = (id) => (runningIntervals.delete(id), originalClearInterval(id))
    window.countIntervals = () => runningIntervals.size
  })
  await page.goto('/')
  await page.waitForURL('**/pages/index/index')
  await cdp.send('Performance.enable')

  /** Opens and closes the sign-in page many times. Returns how much memory (in KB) and how many listeners remain. */
  async function openAndClosePage(repetitions) {
    for (let i = 0; i < repetitions; i++) {
      await page.getByRole('button', { name: '登 录' }).click()
      await page.waitForURL('**/pages/login/login')
      await page.goBack()
      await page.waitForURL('**/pages/index/index')
    }
    await page.waitForTimeout(1000)
    for (let i = 0; i < 5; i++) await page.evaluate(() => window.gc())
    const { metrics } = await cdp.send('Performance.getMetrics')
    const getMetricValue = (name) => metrics.find((metric) => metric.name === name).value
    return {
      heap: getMetricValue('JSHeapUsedSize') / 1024,
      listeners: getMetricValue('JSEventListeners'),
      intervals: await page.evaluate(() => window.countIntervals()),
    }
  }
  // Compares the second 200 times with the first, because at first the browser itself also needs more memory, for
  // example for compiled code.
  const before = await openAndClosePage(200)
  const after = await openAndClosePage(200)
  reportResult('Memory that remains after opening a page 200 times', after.heap - before.heap, 300, 'KB')
  reportResult('Event listeners that remain', after.listeners - before.listeners, 0)
  reportResult('Running intervals that remain', after.intervals - before.intervals, 0)
  await phone.close()
}
