// npm run bench: the promises about speed. `npm run bench slow-phone` measures one part of them.
import { buildAll, install } from './prepare.mjs'

await install({ tools: true })
await buildAll()
const { register } = await import('tsx/esm/api')
register()
const { openStage } = await import('./bench/stage.mjs')

const parts = ['first-file', 'slow-phone', 'pages', 'long-chat', 'first-chart', 'open-and-close', 'requests']
const chosen = process.argv.slice(2)
const stage = await openStage()
for (const part of chosen.length ? chosen : parts) {
  const { default: measure } = await import(`./bench/${part}.mjs`)
  await measure(stage)
}
await stage.close()
process.exit(stage.broken ? 1 : 0)
