/** Measures how much slower the app's `request()` is than a plain `fetch()`. */
export default async function measureRequestOverhead({ createPhone, reportResult }) {
  const { phone, page } = await createPhone()
  await page.goto('/bench/requests.html')
  const { appTime, fetchTime } = await page.evaluate(() => window.compareRequestTimes())
  console.log(
    `Time for 1000 requests: ${appTime.toFixed(0)} ms with request(), ${fetchTime.toFixed(0)} ms with fetch()`,
  )
  reportResult('Extra time of request() compared with fetch()', (appTime / fetchTime - 1) * 100, 10, '%')
  await phone.close()
}
