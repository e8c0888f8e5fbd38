// npm run dev: the app with live reload against a local backend that restarts itself.
import { spawn } from 'node:child_process'
import { install, root, run } from './prepare.mjs'

await install({ tools: true })
await run('art/build.mjs')
process.env.PORT ||= '8080'
const { createServer } = await import('vite')
const app = await (await createServer({ root, clearScreen: false })).listen()
const [address] = app.resolvedUrls.local
console.log(`\n  The gallery of components: ${address}gallery/`)

// Says last where the app is and how to sign in.
const backend = spawn(
  process.execPath,
  ['node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', 'backend/main.ts'],
  { cwd: root, stdio: 'inherit', env: { ...process.env, APP_URL: address } },
)
backend.on('exit', () => process.exit())
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => backend.kill())
