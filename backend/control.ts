import { setTimeout as wait } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { ACCOUNTS } from './users/accounts'
import { publishAgreement } from './users/agreements'
import { publishVersion } from './users/app-versions'
import { type Backend, GONE, type Input, ok, type PicturePlan, refuse } from './core/area'
import { sessionsOf, TOKEN } from './users/sessions'
import { SMS_CODES } from './core/sms'

/** How the next call of a path is to end. */
interface Plan {
  path: string
  /** Business code of the answer. */
  code?: number
  msg?: string
  /** HTTP status of the answer. */
  status?: number
  /** Milliseconds before the answer. */
  delay?: number
  /** Close the connection without an answer: before the call is carried out, or once it has been. */
  drop?: boolean | 'answer'
}

const KEPT_CALLS = 5000

/** Tokens keep their last characters, so that a test can tell one from another. */
const mask = <T>(value: T): T => value && JSON.parse(JSON.stringify(value).replace(TOKEN, '$1***$2'))

/** The switchboard for tests. It shows codes and changes what the backend answers, so it exists only when asked for. */
export function addSwitchboard(site: FastifyInstance, { store, bus }: Pick<Backend, 'store' | 'bus'>) {
  const sessions = sessionsOf(store)
  const codes = store.open(SMS_CODES)
  let calls: unknown[] = []
  let plans: Plan[] = []
  const lost = new WeakSet<FastifyRequest>()
  const userIn = (input: Input) =>
    store.open(ACCOUNTS).where('mobile', input.text('mobile'))[0] ?? refuse(GONE, 'no such user')

  site.addHook('preValidation', async (request, reply) => {
    const path = request.url.split('?')[0]!
    if (!/^\/(api|wechat)\b/.test(path)) return
    const { method, query, headers, body } = request
    calls.push(mask({ method, path, query, headers, body, time: Date.now() }))
    calls = calls.slice(-KEPT_CALLS)

    const plan = plans.find((one) => one.path === path || `/api${one.path}` === path)
    if (!plan) return
    plans = plans.filter((one) => one !== plan)
    if (plan.delay) await wait(plan.delay)
    if (plan.drop === 'answer') {
      lost.add(request)
    } else if (plan.drop) {
      reply.hijack()
      request.raw.socket.destroy()
    } else if (plan.code !== undefined || plan.status) {
      const { status = 200, code = status, msg = '测试指定的应答' } = plan
      return reply.code(status).send({ code, msg, data: null })
    }
  })

  site.addHook('onSend', async (request) => {
    if (lost.has(request)) request.raw.socket.destroy()
  })

  site.get('/control/requests', () => calls)

  site.get('/control/sms', ({ input }) => {
    const sent = codes.filter((one) => one.mobile === input.text('mobile')).sort((a, b) => a.sentAt - b.sentAt)
    return { code: sent.at(-1)?.code ?? null }
  })

  site.post<{ Body: Plan }>('/control/next', ({ body }) => {
    plans.push(body)
    return ok()
  })

  site.post('/control/tokens', ({ input }) => {
    sessions.cut(userIn(input).id, Boolean(input.all.revoke))
    return ok()
  })

  site.post('/control/agreement', ({ input }) => ok(publishAgreement(store, input.text('type'))))

  site.post('/control/version', ({ input }) => ok(publishVersion(store, input)))

  site.post('/control/device', ({ input }) => {
    if (!bus.emit('control-device', { ...input.all, id: input.text('id') })) refuse(GONE, 'no devices here')
    return ok()
  })

  site.post('/control/chat', ({ input }) => {
    bus.emit('control-chat', { ...input.all, userId: userIn(input).id })
    return ok()
  })

  site.post('/control/clock', ({ input }) => {
    const at = new Date(input.text('at')).getTime()
    if (Number.isNaN(at)) refuse(400, 'not a time')
    bus.emit('control-clock', at)
    return ok()
  })

  site.post<{ Body: PicturePlan }>('/control/pictures', ({ body }) => {
    bus.emit('control-pictures', body)
    return ok()
  })

  site.post('/control/sockets', ({ input }) => {
    if (input.all.drop) for (const socket of site.websocketServer.clients) socket.terminate()
    return ok()
  })

  site.post('/control/reset', () => {
    calls = []
    plans = []
    store.reset()
    bus.emit('reset')
    return ok()
  })
}
