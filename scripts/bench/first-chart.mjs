const RUNS = Number(process.env.RUNS || 7)

/** Runs in the page: resolves with the time from the readings' answer until their curve is drawn. */
const chartIsDrawn = () =>
  new Promise((done) => {
    const isAnswer = ({ name, responseEnd }) => name.endsWith('/bytypemutil') && responseEnd
    function look() {
      const answer = performance.getEntriesByType('resource').find(isAnswer)
      const curve = document.querySelector('[role=img] svg path[fill=none][stroke-width="2"]')
      if (answer && curve) done(performance.now() - answer.responseEnd)
      else requestAnimationFrame(look)
    }
    look()
  })

/** How long an old phone takes for the first chart of a device's history, the chart's engine included. */
export default async function ({ takePhone, signIn, tell }) {
  const times = []
  for (let i = 0; i < RUNS; i++) {
    const { phone, page, cdp } = await takePhone()
    await page.goto('/')
    await signIn(page)
    await cdp.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    await page.goto('/pagesC/device/history-data/history-data?spaceId=4', { waitUntil: 'commit' })
    times.push(await page.evaluate(chartIsDrawn))
    await phone.close()
  }
  tell('first chart after its answer', times.toSorted((a, b) => a - b)[RUNS >> 1], 300, 'ms')
}
