import { vi } from 'vitest'

export interface RecordedCall {
  method: string
  path: string
  query: Record<string, string>
  headers: Record<string, string>
  body: unknown
}

/** A reply's body, a whole `Response`, or a function that makes one; an `Error` is a dead network. */
type Answer = unknown | ((call: RecordedCall) => unknown)

/**
 * Stands in for the network: answers calls by "METHOD path" (the path without the base address), anything else with
 * HTTP 404. Returns the calls in the order in which they came.
 */
export function stubBackend(answers: Record<string, Answer>): RecordedCall[] {
  const calls: RecordedCall[] = []
  const { fetch } = window
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    // Files that lie on the phone.
    if (address.startsWith('blob:')) return fetch(address, init)
    const url = new URL(address, location.origin)
    const call: RecordedCall = {
      method: init.method ?? 'GET',
      path: url.pathname.replace(/^\/api/, ''),
      query: Object.fromEntries(url.searchParams),
      headers: Object.fromEntries(new Headers(init.headers)),
      body: typeof init.body === 'string' ? JSON.parse(init.body) : init.body,
    }
    calls.push(call)
    const answer = answers[`${call.method} ${call.path}`]
    const reply = await (typeof answer === 'function' ? answer(call) : answer)
    if (reply instanceof Error) throw reply
    if (reply instanceof Response) return reply
    return reply === undefined ? new Response('', { status: 404 }) : Response.json(reply)
  })
  return calls
}
