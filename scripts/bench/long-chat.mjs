import { median, CPU_SLOWDOWN } from './phone-speed.mjs'

/** The result is the median of this number of runs. */
const RUNS = Number(process.env.RUNS || 7)

// ---- Functions that run in the page -----------------------------------------------------------------------------

/** Taps the first chat of the list. Resolves to the time in ms until its last message is visible. */
const measureChatOpening = () =>
  new Promise((resolve) => {
    const start = performance.now()
    document.querySelector('button.chat').click()
    function waitForLastMessage() {
      const list = document.querySelector('.messages')
      const last = [...(list?.querySelectorAll('.row') ?? [])].at(-1)
      const { top, bottom } = last?.getBoundingClientRect() ?? {}
      const isVisible = bottom > 0 && top < innerHeight && list.scrollHeight - list.scrollTop - list.clientHeight < 2
      requestAnimationFrame(() => (isVisible ? resolve(performance.now() - start) : waitForLastMessage()))
    }
    waitForLastMessage()
  })

// -----------------------------------------------------------------------------------------------------------------

/** Measures how long an old phone takes to open a chat with 5000 messages. */
export default async function measureLongChat({ createPhone, signIn, reportResult }) {
  const { phone, page, cdp } = await createPhone()
  await page.goto('/')
  await signIn(page)
  await page.goto('/pages/chatList/chatList')
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  const times = []
  for (let i = 0; i <= RUNS; i++) {
    await page.locator('button.chat').first().waitFor()
    await page.waitForTimeout(1500)
    times.push(await page.evaluate(measureChatOpening))
    await page.waitForTimeout(1000)
    await page.goBack()
  }
  // Ignores the first time, because the phone has not cached the chat yet.
  reportResult('Time to open a chat with 5000 messages', median(times.slice(1)), 300, 'ms')
  await phone.close()
}
