/** The result is the median of this number of runs. */
const RUNS = Number(process.env.RUNS || 7)

/** Runs in the page. Resolves to the time in ms between the reply with the readings and the first drawn curve. */
const measureChartDrawing = () =>
  new Promise((resolve) => {
    const isReplyWithReadings = ({ name: url, responseEnd }) => url.endsWith('/bytypemutil') && responseEnd
    function waitForChart() {
      const reply = performance.getEntriesByType('resource').find(isReplyWithReadings)
      const curve = document.querySelector('[role=img] svg path[fill=none][stroke-width="2"]')
      if (reply && curve) resolve(performance.now() - reply.responseEnd)
      else requestAnimationFrame(waitForChart)
    }
    waitForChart()
  })

/**
 * Measures how long an old phone takes to draw the first chart of a device's history. That includes loading the chart
 * library.
 */
export default async function measureFirstChart({ createPhone, signIn, reportResult }) {
  const times = []
  for (let i = 0; i < RUNS; i++) {
    const { phone, page, cdp } = await createPhone()
    await page.goto('/')
    await signIn(page)
    await cdp.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    await page.goto('/pagesC/device/history-data/history-data?spaceId=4', { waitUntil: 'commit' })
    times.push(await page.evaluate(measureChartDrawing))
    await phone.close()
  }
  reportResult('Time to draw the first chart', times.toSorted((a, b) => a - b)[RUNS >> 1], 300, 'ms')
}
