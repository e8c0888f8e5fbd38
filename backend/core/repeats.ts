import { hash } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Refusal } from './area'
import { callerOf } from './door'
import type { Store } from './store'

const KEPT = 5 * 60_000
/** Of each user, or of each address without one; the oldest goes. */
const MOST_ANSWERS = 100

type Answers = Map<string, Promise<unknown>>

/**
 * A browser whose connection breaks sends a call again by itself, though it may have been carried out. A call that
 * brings a key is carried out once; whoever repeats it gets what its handler first returned.
 */
export function answerRepeats(api: FastifyInstance, store: Store) {
  /** By caller; they go when nothing has come from there for a while. */
  const kept = new Map<string, { answers: Answers; end: NodeJS.Timeout }>()

  function answersFor(caller: string) {
    let mine = kept.get(caller)
    if (!mine) {
      mine = { answers: new Map(), end: setTimeout(() => kept.delete(caller), KEPT).unref() }
      kept.set(caller, mine)
    }
    mine.end.refresh()
    return mine.answers
  }

  /** Hashed, since keys may be long, and many. What only reads may be read again. */
  function nameOf(request: FastifyRequest) {
    const key = request.headers['idempotency-key']
    return request.method !== 'GET' && key && hash('sha256', [request.method, request.url, key].join(' '), 'base64')
  }

  api.addHook('onRoute', (route) => {
    const { handler } = route
    route.handler = function (request, reply) {
      const name = nameOf(request)
      if (!name) return handler.call(this, request, reply)
      const answers = answersFor(callerOf(request))
      let answer = answers.get(name)
      if (!answer) {
        answer = (async () => {
          const result = await handler.call(this, request, reply)
          await store.saved()
          return result
        })()
        answers.set(name, answer)
        // A call that crashed has changed nothing, and may be tried again.
        answer.catch((error) => error instanceof Refusal || answers.delete(name))
        if (answers.size > MOST_ANSWERS) answers.delete(answers.keys().next().value!)
      }
      return answer
    }
  })
}
