import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { HOME_WIFI } from './devices/new-devices'
import { buildServer } from './server'

const wantedPort = Number(process.env.PORT || 8080)
const dataDir = resolve(process.env.DATA_DIR || fileURLToPath(new URL('../data', import.meta.url)))

/** What is wrong when the backend cannot begin, by the code of the error, and what to do. */
const HINTS: Record<string, string> = {
  SQLITE_BUSY: `Another process works with the data in ${dataDir}. Stop it, or give this one a place and a port of its own: DATA_DIR=data-2 PORT=8081 npm start`,
  ...Object.fromEntries(
    ['EACCES', 'EPERM', 'EROFS', 'EEXIST', 'ENOTDIR', 'SQLITE_CANTOPEN', 'SQLITE_READONLY'].map((code) => [
      code,
      `Nothing can be written in ${dataDir}. Change who may do so, or choose another place: DATA_DIR=~/tessivo-data npm start`,
    ]),
  ),
}

const server = await buildServer({
  dataDir,
  control: process.env.CONTROL === '1',
  packagedApp: process.env.PACKAGED_APP === '1',
}).catch((error) => {
  console.error(HINTS[error.code] ?? error)
  process.exit(1)
})
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => server.close().then(() => process.exit()))

const address = await server.listen({ port: wantedPort, host: '0.0.0.0' }).catch((error) => {
  console.error(
    error.code === 'EADDRINUSE' ? `Port ${wantedPort} is taken. Choose another: PORT=8081 npm start` : error,
  )
  process.exit(1)
})
console.log(`
  ${process.env.APP_URL || `http://localhost:${new URL(address).port}`}

  Sign in with the mobile number 13800000001 (小林, a home full of animals) or any other.
  The SMS code is printed here, as a line "SMS <mobile> <code>".
  New devices join the Wi-Fi "${HOME_WIFI.name}" with the password ${HOME_WIFI.password}.
`)
