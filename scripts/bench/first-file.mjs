/** What has to arrive before the home tab can be used. It must not grow with the number of pages. */
export default async function ({ takePhone, tell }) {
  // What a service worker hands over would count as nothing.
  const { phone, page, cdp } = await takePhone({ serviceWorkers: 'block' })
  await cdp.send('Network.enable')
  const scripts = new Set()
  let bytes = 0
  cdp.on('Network.responseReceived', ({ requestId, type, response }) => {
    // The table of the other pages comes beside it, and nobody waits for it.
    if (type === 'Script' && !response.url.includes('/routes-')) scripts.add(requestId)
  })
  cdp.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) bytes += encodedDataLength
  })
  await page.goto('/')
  await page.getByRole('button', { name: '登 录' }).waitFor()
  tell('JavaScript up to the home tab', bytes / 1024, 67, 'KB')
  await phone.close()
}
