// `npm run bench` measures how fast the app is, and fails if a result is worse than its limit. `npm run bench
// slow-phone` runs only the measurements of `bench/slow-phone.mjs`.
import { buildAppWithAllPictures, installPackages } from './prepare.mjs'

await installPackages({ includeDevPackages: true })
await buildAppWithAllPictures()
const { register } = await import('tsx/esm/api')
register()
const { startServerAndBrowser } = await import('./bench/server-and-browser.mjs')

const allMeasurements = ['first-file', 'slow-phone', 'pages', 'long-chat', 'first-chart', 'open-and-close', 'requests']
const chosenMeasurements = process.argv.slice(2)
const benchmark = await startServerAndBrowser()
for (const name of chosenMeasurements.length ? chosenMeasurements : allMeasurements) {
  const { default: measure } = await import(`./bench/${name}.mjs`)
  await measure(benchmark)
}
await benchmark.stopBrowserAndServer()
process.exit(benchmark.failedCount ? 1 : 0)
