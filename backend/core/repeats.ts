import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Refusal } from './area'
import { tokenOf } from './door'
import type { Store } from './store'

const KEPT = 5 * 60_000

/**
 * A browser whose connection breaks sends a call again by itself, though it may have been carried out. A call that
 * brings a key is carried out once; whoever repeats it gets what its handler first returned.
 */
export function answerRepeats(api: FastifyInstance, store: Store) {
  const answers = new Map<string, Promise<unknown>>()

  function nameOf(request: FastifyRequest) {
    const key = request.headers['idempotency-key']
    return key && [request.method, request.url, tokenOf(request), key].join(' ')
  }

  api.addHook('onRoute', (route) => {
    const { handler } = route
    route.handler = function (request, reply) {
      const name = nameOf(request)
      if (!name) return handler.call(this, request, reply)
      let answer = answers.get(name)
      if (!answer) {
        answer = (async () => {
          const result = await handler.call(this, request, reply)
          await store.saved()
          return result
        })()
        answers.set(name, answer)
        // What broke on the way has left nothing behind, and may be tried again.
        answer.catch((error) => error instanceof Refusal || answers.delete(name))
        setTimeout(() => answers.delete(name), KEPT).unref()
      }
      return answer
    }
  })
}
