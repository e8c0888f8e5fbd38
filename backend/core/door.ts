import { createServer, type RequestListener, type Server, type ServerResponse } from 'node:http'
import { isIPv6, type Socket } from 'node:net'
import { setImmediate } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gzipSync } from 'node:zlib'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { NOT_POSSIBLE, refuse, TOO_LONG } from './area'
import type { Store } from './store'
import { defineTries, triesOf } from './tries'
import { createTurns } from './turns'

/** What calls may bring as JSON, in bytes. Pictures and films come as uploads. */
export const LARGEST_BODY = 256 * 1024
const SMALL_BODY = 16 * 1024
const DEEPEST_BODY = 20
/** Texts, numbers, lists and records in one body. A scene has two hundred; to move photos takes one for each. */
const MOST_VALUES = 5000
/** What one user's calls may bring in a day, in bytes: hundreds of times what anybody needs. */
const MOST_SENT = 50 * 1024 * 1024
/** Bytes that count besides for each call, and for each value in its body: the smallest take that much memory. */
const CALL = 1500
const VALUE = 100
const SENT = defineTries('sent', { saved: false })
/** Below this length an answer is sent as fast without compression. */
const SMALL_ANSWER = 1000
/** Connections from one place; a phone needs a few. */
const MOST_CONNECTIONS = 1000
/** Calls on one connection that wait for an answer. */
const MOST_WAITING = 10
/** Bytes that one caller's bodies may have while they arrive or wait for their turn. */
const MOST_IN_LINE = 5 * 1024 * 1024
/** A connection on which nothing has come or gone for so long is dropped. */
const SILENCE = 120_000
/** Bytes of answers that wait until one caller reads them. */
const MOST_UNREAD = 20 * 1024 * 1024

/** The access token of a call, sent raw or as "Bearer …". */
export function tokenOf(request: FastifyRequest) {
  const header = request.headers.authorization ?? request.headers['x-access-token'] ?? ''
  return String(header).replace(/^Bearer\s+/i, '')
}

/**
 * Takes the calls in. Ends a connection on which many come without waiting for their answers: no browser does that, and
 * a few seconds of it would fill the memory.
 */
export function openDoor(handle: RequestListener) {
  const waiting = new WeakMap<Socket, number>()
  const server = createServer((request, response) => {
    const { socket } = request
    // These had already come when it was ended.
    if (socket.destroyed) return
    const count = (waiting.get(socket) ?? 0) + 1
    waiting.set(socket, count)
    // While a page is served more listeners wait for its end than Node.js expects, and it would warn of a leak.
    response.setMaxListeners(20)
    response.once('close', () => waiting.set(socket, waiting.get(socket)! - 1))
    if (count > MOST_WAITING) socket.destroy()
    else handle(request, response)
  })
  limitConnections(server)
  // A phone may have left in mid-upload, or may take an hour for it.
  server.setTimeout(SILENCE)
  server.requestTimeout = 0
  server.keepAliveTimeout = 72_000
  return server
}

/** Nobody may take all the connections that this process can have. */
function limitConnections(server: Server) {
  const connections = new Map<string, Set<Socket>>()
  server.on('connection', (socket) => {
    const place = placeOf({ ip: socket.remoteAddress ?? '' })
    const open = connections.get(place) ?? new Set()
    if (open.size >= MOST_CONNECTIONS) return void socket.destroy()
    connections.set(place, open.add(socket))
    socket.once('close', () => {
      open.delete(socket)
      if (!open.size) connections.delete(place)
    })
  })
}

/** Names the place from which a phone calls. With IPv6 all of its many addresses share their first 64 bits. */
export function placeOf({ ip }: Pick<FastifyRequest, 'ip'>): string {
  if (!isIPv6(ip) || ip.startsWith('::ffff:')) return ip
  const whole = ip.replace('::', `:${'0:'.repeat(9 - ip.split(':').length)}`)
  return whole.split(':').slice(0, 4).join(':')
}

/** Whose share a call counts towards: that of the user, however often signed in, or without one that of the place. */
export function callerOf(request: FastifyRequest): string {
  try {
    return `user ${request.user.id}`
  } catch {
    return placeOf(request)
  }
}

/** Where the pages of the app come from in its packages for phones: Android's, iOS's. */
const PACKAGED = ['https://localhost', 'capacitor://localhost']

/**
 * Callers take turns: when somebody sends a thousand calls at once, the others wait for one of them, not for all. JSON
 * waits as the text that came, since it may take twenty times as much memory once it is read; no other text is taken.
 * The returned function has calls without JSON wait.
 */
export function takeTurns(site: FastifyInstance) {
  const inTurn = createTurns(1)
  const waitFor = (request: FastifyRequest) => inTurn(callerOf(request), () => setImmediate())
  const parseJson = promisify(site.getDefaultJsonParser('error', 'ignore'))
  const readJson = async (request: FastifyRequest, text: string) => {
    await waitFor(request)
    return text ? parseJson(request, text) : {}
  }
  site.removeAllContentTypeParsers()
  site.addContentTypeParser('application/json', { parseAs: 'string' }, readJson)

  /** In bytes, by caller. */
  const line = new Map<string, number>()
  site.addHook('onRequest', async (request, { raw: answer }) => {
    const length = lengthOf(request)
    if (!length) return
    const caller = callerOf(request)
    const others = line.get(caller) ?? 0
    if (others > MOST_IN_LINE) refuse(NOT_POSSIBLE, '操作太频繁，请稍后再试')
    line.set(caller, others + length)
    async function leave() {
      const left = line.get(caller)! - length
      if (left) line.set(caller, left)
      else line.delete(caller)
    }
    // When the phone has gone, its text still waits.
    answer.once('close', () => void inTurn(caller, leave))
  })

  return async (request: FastifyRequest) => {
    if (request.body === undefined) await waitFor(request)
  }
}

/**
 * Refuses changes that the page of another site asks for. With `packagedApp` the pages in the app's packages for phones
 * may call, too.
 */
export function guardEntrance(site: FastifyInstance, packagedApp = false) {
  const friends = packagedApp ? PACKAGED : []

  site.addHook('onRequest', async (request, reply) => {
    const { method, headers } = request
    if (friends.includes(headers.origin ?? '')) {
      reply.header('Access-Control-Allow-Origin', headers.origin)
      if (method !== 'OPTIONS') return
      // A browser asks first whether it may call.
      return reply
        .header('Access-Control-Allow-Methods', headers['access-control-request-method'])
        .header('Access-Control-Allow-Headers', headers['access-control-request-headers'])
        .header('Access-Control-Max-Age', 7200)
        .code(204)
        .send()
    }
    const isChange = !['GET', 'HEAD'].includes(method)
    if (isChange && !request.routeOptions.config.fromAnywhere && isForeign(request)) refuse(403, '不接受其他网站的请求')
  })
}

/** In bytes. Uploads lie on the disk, and have a limit of their own. */
function lengthOf({ headers }: FastifyRequest): number {
  if (headers['content-type']?.startsWith('multipart/')) return 0
  // A body that comes in pieces doesn't say how long it is.
  return headers['transfer-encoding'] ? LARGEST_BODY : Number(headers['content-length'] ?? 0)
}

/**
 * All records are held in memory, and so is a body while it arrives. So that nobody can fill it, calls without a sign-in
 * must be short, and a user's calls have a limit for the day.
 */
export function limitCalls(site: FastifyInstance, store: Store) {
  const sent = triesOf(store, SENT, MOST_SENT)

  site.addHook('onRequest', async (request) => {
    if (lengthOf(request) > SMALL_BODY) void (tokenOf(request) ? request.user : refuse(NOT_POSSIBLE, TOO_LONG))
  })

  site.addHook('preValidation', async (request) => {
    const { method, url, body, routeOptions } = request
    const values = valuesIn(body)
    if (method === 'GET' || routeOptions.config.open || routeOptions.config.free) return
    const caller = callerOf(request)
    if (caller === placeOf(request)) return
    if (sent.areUsedUp(caller)) refuse(NOT_POSSIBLE, '今天的操作太多了，请明天再来')
    // What a record gets may stand in the address, too.
    sent.count(caller, CALL + url.length + lengthOf(request) + VALUE * values)
  })
}

/** An answer stays in memory until the phone has read it: nobody may ask for many and read none. */
export function limitUnread(api: FastifyInstance) {
  const unread = new Map<string, Set<ServerResponse>>()
  api.addHook('preHandler', async (request, { raw: answer }) => {
    const caller = callerOf(request)
    const mine = unread.get(caller) ?? new Set()
    let length = 0
    for (const one of mine) length += one.req.socket.destroyed ? 0 : one.writableLength
    if (length > MOST_UNREAD) refuse(NOT_POSSIBLE, '网络太慢，请稍后再试')
    unread.set(caller, mine.add(answer))
    answer.once('close', () => {
      mine.delete(answer)
      if (!mine.size && unread.get(caller) === mine) unread.delete(caller)
    })
  })
}

/** Makes long answers short. */
export function compressAnswers(api: FastifyInstance) {
  api.addHook('onSend', async (request, reply, payload) => {
    const accepted = String(request.headers['accept-encoding'])
    if (typeof payload !== 'string' || payload.length < SMALL_ANSWER || !accepted.includes('gzip')) return payload
    reply.header('Content-Encoding', 'gzip').header('Vary', 'Accept-Encoding').removeHeader('Content-Length')
    return gzipSync(payload, { level: 1 })
  })
}

/**
 * How many there are. Refuses too many, what is nested without end, and what has a "toString" of its own, which breaks
 * whoever makes a text of it.
 */
function valuesIn(body: unknown): number {
  let count = 0
  function look(value: unknown, levels: number) {
    const hasOwnText = Object.hasOwn(Object(value), 'toString')
    if (++count > MOST_VALUES || levels < 0 || hasOwnText) refuse(400, '内容过于复杂，无法保存')
    if (value instanceof Object) for (const one of Object.values(value)) look(one, levels - 1)
  }
  look(body, DEEPEST_BODY)
  return count
}

/** Browsers say where a call comes from, older ones and those on plain http by its origin alone. */
function isForeign({ headers: { origin, host, 'sec-fetch-site': relation } }: FastifyRequest) {
  if (relation) return relation !== 'same-origin' && relation !== 'none'
  return origin !== undefined && origin !== `http://${host}` && origin !== `https://${host}`
}
