import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { HOME_WIFI } from './devices/new-devices'
import { buildServer } from './server'

const port = Number(process.env.PORT || 8080)
const dataDir = resolve(process.env.DATA_DIR || fileURLToPath(new URL('../data', import.meta.url)))

/** Advice for the person who starts the backend, by the code of the error. */
const START_ERROR_HINTS: [codes: string[], hint: string][] = [
  [
    ['SQLITE_BUSY'],
    `Another process works with the data in ${dataDir}. Stop it, or give this one a place and a port of its own: DATA_DIR=data-2 PORT=8081 npm start`,
  ],
  [
    ['ENOSPC', 'EDQUOT', 'SQLITE_FULL'],
    `The disk with the data in ${dataDir} is full. Free some space, or choose another place: DATA_DIR=~/tessivo-data npm start`,
  ],
  [
    ['EACCES', 'EPERM', 'EROFS', 'EEXIST', 'ENOTDIR', 'SQLITE_CANTOPEN', 'SQLITE_READONLY'],
    `Nothing can be written in ${dataDir}. Change who may do so, or choose another place: DATA_DIR=~/tessivo-data npm start`,
  ],
]

const server = await buildServer({
  dataDir,
  control: process.env.CONTROL === '1',
  packagedApp: process.env.PACKAGED_APP === '1',
}).catch((error) => {
  console.error(START_ERROR_HINTS.find(([codes]) => codes.includes(error.code))?.[1] ?? error)
  process.exit(1)
})
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => server.close().finally(() => process.exit()))

const address = await server.listen({ port, host: '0.0.0.0' }).catch((error) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${port} is taken. Choose another: PORT=8081 npm start` : error)
  process.exit(1)
})

// Keeps the backend running after an error in the background, so that feeders and lamps continue to work.
process.on('uncaughtException', (error) => console.error('Failed in the background:', error))

console.log(`
  ${process.env.APP_URL || `http://localhost:${new URL(address).port}`}

  Sign in with the mobile number 13800000001 (小林, a home full of animals) or any other.
  The SMS code is printed here, as a line "SMS <mobile> <code>".
  New devices join the Wi-Fi "${HOME_WIFI.name}" with the password ${HOME_WIFI.password}.
`)
