import { hash } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Refusal } from './routes'
import { getClientId } from './request-limits'
import type { Store } from './store'

/** The results of a client are removed after this time without requests. */
const RESULT_LIFETIME_MS = 5 * 60_000
/** Maximum number of results that are kept for each client. A new one replaces the oldest. */
const MAX_RESULTS = 100

type Results = Map<string, Promise<unknown>>

/**
 * Runs each request with an `Idempotency-Key` header only once. If the same request arrives again, the client gets the
 * first result. Browsers repeat requests by themselves when the connection breaks, although the backend may already
 * have processed them.
 */
export function handleIdempotencyKeys(api: FastifyInstance, store: Store) {
  /** The results of recent requests, by client. */
  const resultsByClient = new Map<string, { results: Results; timer: NodeJS.Timeout }>()

  function getRecentResults(clientId: string) {
    let entry = resultsByClient.get(clientId)
    if (!entry) {
      entry = {
        results: new Map(),
        timer: setTimeout(() => resultsByClient.delete(clientId), RESULT_LIFETIME_MS).unref(),
      }
      resultsByClient.set(clientId, entry)
    }
    entry.timer.refresh()
    return entry.results
  }

  /**
   * Returns a hash of the request and its key, because keys may be long. GET requests have none: they change nothing,
   * so they can run again.
   */
  function hashRequest(request: FastifyRequest) {
    const key = request.headers['idempotency-key']
    return request.method !== 'GET' && key && hash('sha256', [request.method, request.url, key].join(' '), 'base64')
  }

  api.addHook('onRoute', (route) => {
    const { handler } = route
    route.handler = function (request, reply) {
      const requestHash = hashRequest(request)
      if (!requestHash) return handler.call(this, request, reply)
      const results = getRecentResults(getClientId(request))
      let resultPromise = results.get(requestHash)
      if (!resultPromise) {
        resultPromise = (async () => {
          const result = await handler.call(this, request, reply)
          await store.waitUntilSaved()
          return result
        })()
        results.set(requestHash, resultPromise)
        // A request that crashed has changed nothing and can run again.
        resultPromise.catch((error) => error instanceof Refusal || results.delete(requestHash))
        if (results.size > MAX_RESULTS) results.delete(results.keys().next().value!)
      }
      return resultPromise
    }
  })
}
