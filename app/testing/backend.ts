import { vi } from 'vitest'

export interface RecordedRequest {
  method: string
  path: string
  query: Record<string, string>
  headers: Record<string, string>
  body: unknown
}

/**
 * The body of a reply, a `Response`, or a function that returns one of these. An `Error` simulates a lost connection.
 */
type StubReply = unknown | ((request: RecordedRequest) => unknown)

/**
 * Replaces the backend in a test. `replies` contains a reply for each request that the test expects, by method and
 * path, for example "GET /pets". Other requests get HTTP 404. Returns the list of all requests, which grows with each
 * new one.
 */
export function stubBackend(replies: Record<string, StubReply>): RecordedRequest[] {
  const requests: RecordedRequest[] = []
  const { fetch } = window
  async function recordAndAnswerRequest(requestedUrl: string, init: RequestInit = {}) {
    // A `blob:` URL is a file on the phone, not a request to the backend.
    if (requestedUrl.startsWith('blob:')) return fetch(requestedUrl, init)
    const url = new URL(requestedUrl, location.origin)
    const request: RecordedRequest = {
      method: init.method ?? 'GET',
      path: url.pathname.replace(/^\/api/, ''),
      query: Object.fromEntries(url.searchParams),
      headers: Object.fromEntries(new Headers(init.headers)),
      body: typeof init.body === 'string' ? JSON.parse(init.body) : init.body,
    }
    requests.push(request)
    const stubReply = replies[`${request.method} ${request.path}`]
    const reply = await (typeof stubReply === 'function' ? stubReply(request) : stubReply)
    if (reply instanceof Error) throw reply
    if (reply instanceof Response) return reply
    return reply === undefined ? new Response('', { status: 404 }) : Response.json(reply)
  }
  vi.stubGlobal('fetch', recordAndAnswerRequest)
  return requests
}
