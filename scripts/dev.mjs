// `npm run dev` serves the app for development. A change of the code reloads the app or restarts the local backend.
import { spawn } from 'node:child_process'
import { installPackages, root, runScript } from './prepare.mjs'

await installPackages({ includeDevPackages: true })
await runScript('art/build.mjs')
process.env.PORT ||= '8080'
const { createServer } = await import('vite')
const appServer = await (await createServer({ root, clearScreen: false })).listen()
const [appUrl] = appServer.resolvedUrls.local
console.log(`\n  Gallery of the components: ${appUrl}gallery/`)

// The backend prints the address of the app and how to sign in.
const backend = spawn(
  process.execPath,
  ['node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', 'backend/main.ts'],
  { cwd: root, stdio: 'inherit', env: { ...process.env, APP_URL: appUrl } },
)
backend.on('exit', () => process.exit())
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => backend.kill())
