import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach } from 'vitest'
import type { LoginData } from '../app/data/users/user'
import type { ApiResponse } from '../app/services/reply'
import { buildServer } from './server'

const folders: string[] = []
// Registered before any hook of the test file, so it runs after them all.
afterAll(() => folders.forEach((folder) => rmSync(folder, { recursive: true, force: true })))

/** A folder for records and uploads that lasts as long as the test file runs. */
export function newDataDir() {
  const folder = mkdtempSync(join(tmpdir(), 'backend-'))
  folders.push(folder)
  return folder
}

/** A backend on a free port, with the switchboard. */
export async function startBackend(dataDir = newDataDir()) {
  const server = await buildServer({ dataDir, control: true, packagedApp: true })
  await server.listen({ port: 0 })
  return {
    ...clientOf(`http://localhost:${(server.server.address() as AddressInfo).port}`),
    dataDir,
    stop: () => server.close(),
  }
}

/** One for all tests of a file, each of which begins with the sample content. */
export async function sampleBackend() {
  const backend = await startBackend()
  beforeEach(() => backend.control('reset', {}))
  afterAll(() => backend.stop())
  return backend
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- a test says what it expects of an answer
type Answer = any

interface CallOptions {
  method?: string
  token?: string
  headers?: Record<string, string>
  body?: unknown
}

/** Calls a backend as the app does. A call with a body is a POST unless it says otherwise. */
export function clientOf(url: string) {
  const send = (
    path: string,
    { token, headers, body, method = body === undefined ? 'GET' : 'POST' }: CallOptions = {},
  ) =>
    fetch(url + path, {
      method,
      headers: {
        'content-type': 'application/json',
        ...(token && { authorization: token, 'x-access-token': token }),
        ...headers,
      },
      body: body === undefined ? undefined : JSON.stringify(body),
    })

  const call = async (path: string, options?: CallOptions): Promise<ApiResponse<Answer>> =>
    (await send(`/api${path}`, options)).json()

  const control = async (path: string, body?: unknown): Promise<Answer> =>
    (await send(`/control/${path}`, { body })).json()

  async function signIn(mobile: string): Promise<Required<LoginData>> {
    await call('/app-api/member/auth/send-sms-code', { body: { mobile, scene: 1 } })
    const { code } = await control(`sms?mobile=${encodeURIComponent(mobile)}`)
    const reply = await call('/app-api/member/auth/sms-login', { body: { mobile, code } })
    return reply.data
  }

  /** Tokens of 小林, of 周周, whom she has let into her tank, and of 阿满, whom she has not. */
  async function signInSamples() {
    const mobiles = ['13800000001', '13800000003', '13800000002']
    const [owner, guest, stranger] = await Promise.all(mobiles.map(signIn))
    return { owner: owner.accessToken!, guest: guest.accessToken!, stranger: stranger.accessToken! }
  }

  return { url, send, call, control, signIn, signInSamples }
}
