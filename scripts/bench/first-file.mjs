/**
 * Measures the size of the scripts that a browser must load before the user can use the home tab. More pages in the app
 * must not increase it.
 */
export default async function measureScriptSize({ url, reportResult }) {
  const html = await (await fetch(url)).text()
  const scripts = [...html.matchAll(/(?:src|href)="(\/assets\/[^"]+\.js)"/g)].map(([, script]) => script)
  const sizes = await Promise.all(
    scripts.map(async (script) => {
      const reply = await fetch(url + script, { method: 'HEAD', headers: { 'accept-encoding': 'br' } })
      return Number(reply.headers.get('content-length'))
    }),
  )
  reportResult(
    'Size of the scripts that the home tab needs',
    sizes.reduce((sum, size) => sum + size, 0) / 1024,
    70,
    'KB',
  )
}
