/** What has to arrive before the home tab can be used. It must not grow with the number of pages. */
export default async function ({ url, tell }) {
  const page = await (await fetch(url)).text()
  const scripts = [...page.matchAll(/(?:src|href)="(\/assets\/[^"]+\.js)"/g)].map(([, script]) => script)
  const sizes = await Promise.all(
    scripts.map(async (script) => {
      const reply = await fetch(url + script, { method: 'HEAD', headers: { 'accept-encoding': 'br' } })
      return Number(reply.headers.get('content-length'))
    }),
  )
  tell('JavaScript before the home tab', sizes.reduce((sum, size) => sum + size, 0) / 1024, 70, 'KB')
}
