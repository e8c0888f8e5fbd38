import { setTimeout as wait } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { ACCOUNTS } from './users/accounts'
import { publishAgreement } from './users/agreements'
import { publishVersion } from './users/app-versions'
import { type Backend, GONE, type Input, ok, type PicturePlan, refuse } from './core/routes'
import { createSessions, TOKEN_PATTERN } from './users/sessions'
import { SMS_CODES } from './core/sms'

/** How the backend treats the next request to a path. */
interface ReplyPlan {
  path: string
  /** `code` in the body of the reply. */
  code?: number
  msg?: string
  /** HTTP status of the reply. */
  status?: number
  /** Milliseconds until the request is processed. */
  delay?: number
  /** Closes the connection without a reply: `true` before the request is processed, "answer" afterwards. */
  drop?: boolean | 'answer'
}

const MAX_RECORDED_REQUESTS = 5000

/** Replaces the middle of all tokens by asterisks. Their last characters stay, so that a test can tell them apart. */
const maskTokens = <T>(value: T): T => value && JSON.parse(JSON.stringify(value).replace(TOKEN_PATTERN, '$1***$2'))

/**
 * Adds routes with which tests read SMS codes and requests, and change how the backend behaves. They are only added
 * with `CONTROL=1`, because anybody could use them.
 */
export function addTestControls(site: FastifyInstance, { store, bus }: Pick<Backend, 'store' | 'bus'>) {
  const sessions = createSessions(store)
  const codes = store.open(SMS_CODES)
  let recordedRequests: unknown[] = []
  let replyPlans: ReplyPlan[] = []
  const droppedRequests = new WeakSet<FastifyRequest>()
  const requireUserByMobile = (input: Input) =>
    store.open(ACCOUNTS).where('mobile', input.text('mobile'))[0] ?? refuse(GONE, 'no such user')

  site.addHook('preValidation', async (request, reply) => {
    const path = request.url.split('?')[0]!
    if (!/^\/(api|wechat)\b/.test(path)) return
    const { method, query, headers, body } = request
    recordedRequests.push(maskTokens({ method, path, query, headers, body, time: Date.now() }))
    recordedRequests = recordedRequests.slice(-MAX_RECORDED_REQUESTS)

    const plan = replyPlans.find((candidate) => candidate.path === path || `/api${candidate.path}` === path)
    if (!plan) return
    replyPlans = replyPlans.filter((candidate) => candidate !== plan)
    if (plan.delay) await wait(plan.delay)
    if (plan.drop === 'answer') {
      droppedRequests.add(request)
    } else if (plan.drop) {
      reply.hijack()
      request.raw.socket.destroy()
    } else if (plan.code !== undefined || plan.status) {
      const { status = 200, code = status, msg = '测试指定的应答' } = plan
      return reply.code(status).send({ code, msg, data: null })
    }
  })

  site.addHook('onSend', async (request) => {
    if (droppedRequests.has(request)) request.raw.socket.destroy()
  })

  site.get('/control/requests', () => recordedRequests)

  site.get('/control/sms', ({ input }) => {
    const sent = codes.filter((smsCode) => smsCode.mobile === input.text('mobile')).sort((a, b) => a.sentAt - b.sentAt)
    return { code: sent.at(-1)?.code ?? null }
  })

  site.post<{ Body: ReplyPlan }>('/control/next', ({ body }) => {
    replyPlans.push(body)
    return ok()
  })

  site.post('/control/tokens', ({ input }) => {
    sessions.expireTokens(requireUserByMobile(input).id, Boolean(input.fields.revoke))
    return ok()
  })

  site.post('/control/agreement', ({ input }) => ok(publishAgreement(store, input.text('type'))))

  site.post('/control/version', ({ input }) => ok(publishVersion(store, input)))

  site.post('/control/device', ({ input }) => {
    if (!bus.emit('control-device', { ...input.fields, id: input.text('id') })) refuse(GONE, 'no devices here')
    return ok()
  })

  site.post('/control/chat', ({ input }) => {
    bus.emit('control-chat', { ...input.fields, userId: requireUserByMobile(input).id })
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
    if (input.fields.drop) for (const socket of site.websocketServer.clients) socket.terminate()
    return ok()
  })

  site.post('/control/reset', () => {
    recordedRequests = []
    replyPlans = []
    store.resetAllTables()
    bus.emit('reset')
    return ok()
  })
}
