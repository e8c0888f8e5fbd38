/** What the app's own client adds to a request. */
export default async function ({ takePhone, tell }) {
  const { phone, page } = await takePhone()
  await page.goto('/bench/requests.html')
  const { ours, bare } = await page.evaluate(() => window.measure())
  console.log(`1000 requests: ${ours.toFixed(0)} ms, bare fetch ${bare.toFixed(0)} ms`)
  tell('overhead of a request', (ours / bare - 1) * 100, 10, '%')
  await phone.close()
}
