import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach } from 'vitest'
import type { LoginData } from '../app/data/users/user'
import type { ApiResponse } from '../app/services/reply'
import { buildServer } from './server'

const temporaryFolders: string[] = []
// Registered before the hooks of the test file, so that it runs last.
afterAll(() => temporaryFolders.forEach((folder) => rmSync(folder, { recursive: true, force: true })))

/** Creates a folder for records and uploaded files. It is removed after all tests of the file. */
export function createDataDir() {
  const folder = mkdtempSync(join(tmpdir(), 'backend-'))
  temporaryFolders.push(folder)
  return folder
}

/** Starts a backend on a free port, with the routes for tests from `control.ts`. */
export async function startBackend(dataDir = createDataDir()) {
  const server = await buildServer({ dataDir, control: true, packagedApp: true })
  await server.listen({ port: 0 })
  return {
    ...createClient(`http://localhost:${(server.server.address() as AddressInfo).port}`),
    dataDir,
    stop: () => server.close(),
  }
}

/** Starts one backend for all tests of a file. Before each test, its records are reset to the sample content. */
export async function startSharedBackend() {
  const backend = await startBackend()
  beforeEach(() => backend.callTestRoute('reset', {}))
  afterAll(() => backend.stop())
  return backend
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- a test says what it expects of an answer
type AnyJson = any

interface RequestOptions {
  method?: string
  token?: string
  headers?: Record<string, string>
  body?: unknown
}

/** Creates functions that send requests to a backend. A request with a body uses POST, unless `method` is given. */
export function createClient(url: string) {
  const sendRequest = (
    path: string,
    { token, headers, body, method = body === undefined ? 'GET' : 'POST' }: RequestOptions = {},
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

  /** Sends a request to a path below `/api` and returns the body of the reply. */
  const call = async (path: string, options?: RequestOptions): Promise<ApiResponse<AnyJson>> =>
    (await sendRequest(`/api${path}`, options)).json()

  /** Sends a request to one of the routes for tests, such as `reset`. */
  const callTestRoute = async (path: string, body?: unknown): Promise<AnyJson> =>
    (await sendRequest(`/control/${path}`, { body })).json()

  async function signIn(mobile: string): Promise<Required<LoginData>> {
    await call('/app-api/member/auth/send-sms-code', { body: { mobile, scene: 1 } })
    const { code } = await callTestRoute(`sms?mobile=${encodeURIComponent(mobile)}`)
    const reply = await call('/app-api/member/auth/sms-login', { body: { mobile, code } })
    return reply.data
  }

  /**
   * Signs in three sample users and returns their access tokens: 小林, who owns a tank; 周周, who can use it through a
   * share; and 阿满, who can't.
   */
  async function signInSampleUsers() {
    const mobiles = ['13800000001', '13800000003', '13800000002']
    const [owner, guest, stranger] = await Promise.all(mobiles.map(signIn))
    return { owner: owner.accessToken!, guest: guest.accessToken!, stranger: stranger.accessToken! }
  }

  return { url, send: sendRequest, call, callTestRoute, signIn, signInSampleUsers }
}
