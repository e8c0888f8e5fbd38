import { median, SLOWER } from './phone-speed.mjs'

const RUNS = Number(process.env.RUNS || 7)

// ---- These run in the page --------------------------------------------------------------------------------------

/** Taps the first chat of the list. Resolves with the time until the frame that shows its last message. */
const chatOpens = () =>
  new Promise((done) => {
    const start = performance.now()
    document.querySelector('button.chat').click()
    function look() {
      const list = document.querySelector('.messages')
      const last = [...(list?.querySelectorAll('.row') ?? [])].at(-1)
      const { top, bottom } = last?.getBoundingClientRect() ?? {}
      const isInSight = bottom > 0 && top < innerHeight && list.scrollHeight - list.scrollTop - list.clientHeight < 2
      requestAnimationFrame(() => (isInSight ? done(performance.now() - start) : look()))
    }
    look()
  })

// -----------------------------------------------------------------------------------------------------------------

/** A conversation of 5000 messages on an old phone. */
export default async function ({ takePhone, signIn, tell }) {
  const { phone, page, cdp } = await takePhone()
  await page.goto('/')
  await signIn(page)
  await page.goto('/pages/chatList/chatList')
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  const times = []
  for (let i = 0; i <= RUNS; i++) {
    await page.locator('button.chat').first().waitFor()
    await page.waitForTimeout(1500)
    times.push(await page.evaluate(chatOpens))
    await page.waitForTimeout(1000)
    await page.goBack()
  }
  // The first time the phone has nothing of it yet.
  tell('a chat of 5000 messages opens', median(times.slice(1)), 300, 'ms')
  await phone.close()
}
