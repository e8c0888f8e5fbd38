import { fileURLToPath } from 'node:url'
import { buildServer } from './server'

const port = Number(process.env.PORT || 8080)
const dataDir = process.env.DATA_DIR || fileURLToPath(new URL('../data', import.meta.url))

const server = await buildServer({ dataDir, control: process.env.CONTROL === '1' })
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => server.close().then(() => process.exit()))

await server.listen({ port, host: '0.0.0.0' })
console.log(`
  http://localhost:${port}

  Sign in with the mobile number 13800000001 (小林, a home full of animals) or any other.
  The SMS code is printed here, as a line "SMS <mobile> <code>".
`)
