import { createServer, type RequestListener, type Server, type ServerResponse } from 'node:http'
import { isIPv6, type Socket } from 'node:net'
import { setImmediate } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gzipSync } from 'node:zlib'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { NOT_POSSIBLE, refuse, TOO_LONG_MESSAGE } from './routes'
import type { Store } from './store'
import { defineDailyLimit, createDailyLimit } from './daily-limit'
import { createFairQueue } from './fair-queue'

/** Maximum size of a JSON body in bytes. Pictures and videos are uploaded as files, which may be larger. */
export const MAX_BODY_SIZE = 256 * 1024
/** Maximum size of a JSON body in bytes while nobody is signed in. */
const MAX_GUEST_BODY_SIZE = 16 * 1024
/** How many levels of objects and lists a JSON body may have. */
const MAX_BODY_DEPTH = 20
/**
 * Maximum number of texts, numbers, lists and objects in a JSON body. A request that saves a scene, with its automatic
 * tasks, has about 200. A request that moves photos has one for each photo.
 */
const MAX_BODY_VALUES = 5000
/** How many bytes one user can send in a day, without uploaded files. That is hundreds of times what anybody needs. */
const MAX_BYTES_PER_DAY = 50 * 1024 * 1024
/**
 * Each request, and each value in its body, counts as this many extra bytes, because even the smallest one needs that
 * much memory.
 */
const BYTES_PER_REQUEST = 1500
const BYTES_PER_VALUE = 100
const RECEIVED_BYTES = defineDailyLimit('sent', { saved: false })
/** Shorter replies are not compressed, because that would not make them faster. */
const MIN_COMPRESSED_LENGTH = 1000
/** Maximum number of open connections from one IP address. A phone needs a few. */
const MAX_CONNECTIONS = 1000
/** Maximum number of requests on one connection that have no reply yet. */
const MAX_PENDING_REQUESTS = 10
/** Maximum total size of the JSON bodies that one client has sent and that are not processed yet, in bytes. */
const MAX_QUEUED_BYTES = 5 * 1024 * 1024
/** Connections without any traffic are closed after this time. */
const IDLE_TIMEOUT_MS = 120_000
/** Maximum total size of the replies that one client has not received yet, in bytes. */
const MAX_UNSENT_BYTES = 20 * 1024 * 1024

/** Returns the access token of a request. Clients send it with or without "Bearer" before it. */
export function readAccessToken(request: FastifyRequest) {
  const header = request.headers.authorization ?? request.headers['x-access-token'] ?? ''
  return String(header).replace(/^Bearer\s+/i, '')
}

/**
 * Creates the HTTP server. It closes a connection on which many requests arrive without waiting for their replies,
 * because a few seconds of that would fill the memory. No browser does that.
 */
export function createHttpServer(handle: RequestListener) {
  const pendingCounts = new WeakMap<Socket, number>()
  const server = createServer((request, response) => {
    const { socket } = request
    // Requests that had already arrived when the connection was closed are ignored.
    if (socket.destroyed) return
    const pendingCount = (pendingCounts.get(socket) ?? 0) + 1
    pendingCounts.set(socket, pendingCount)
    // Allows more listeners than usual. Otherwise Node.js would warn of a memory leak whenever a page is sent.
    response.setMaxListeners(20)
    response.once('close', () => pendingCounts.set(socket, pendingCounts.get(socket)! - 1))
    if (pendingCount > MAX_PENDING_REQUESTS) socket.destroy()
    else handle(request, response)
  })
  limitConnections(server)
  // Only connections without traffic time out, because an upload on a slow network may take an hour.
  server.setTimeout(IDLE_TIMEOUT_MS)
  server.requestTimeout = 0
  server.keepAliveTimeout = 72_000
  return server
}

/** Limits the connections from one address, because the process can have only a certain number in total. */
function limitConnections(server: Server) {
  const socketsByAddress = new Map<string, Set<Socket>>()
  server.on('connection', (socket) => {
    const clientAddress = getClientAddress({ ip: socket.remoteAddress ?? '' })
    const sockets = socketsByAddress.get(clientAddress) ?? new Set()
    if (sockets.size >= MAX_CONNECTIONS) return void socket.destroy()
    socketsByAddress.set(clientAddress, sockets.add(socket))
    socket.once('close', () => {
      sockets.delete(socket)
      if (!sockets.size) socketsByAddress.delete(clientAddress)
    })
  })
}

/**
 * Returns the IP address of a request. For IPv6 it returns only the first 64 bits, because one phone can use all
 * addresses that begin with them.
 */
export function getClientAddress({ ip }: Pick<FastifyRequest, 'ip'>): string {
  if (!isIPv6(ip) || ip.startsWith('::ffff:')) return ip
  const fullAddress = ip.replace('::', `:${'0:'.repeat(9 - ip.split(':').length)}`)
  return fullAddress.split(':').slice(0, 4).join(':')
}

/**
 * Returns who has sent a request, as a key for limits and queues: the user id, which is the same on all their phones,
 * or the IP address if nobody is signed in.
 */
export function getClientId(request: FastifyRequest): string {
  try {
    return `user ${request.user.id}`
  } catch {
    return getClientAddress(request)
  }
}

/** Origins of the pages in the Android and iOS packages of the app. */
const PACKAGED_APP_ORIGINS = ['https://localhost', 'capacitor://localhost']

/**
 * Processes one request of each client in turn, so that a client that sends a thousand requests at once doesn't delay
 * the others.
 *
 * JSON bodies stay plain text until it is their turn, because parsed JSON can need twenty times as much memory. Other
 * text formats are refused. For requests without JSON, call the returned function, which waits for their turn.
 */
export function queueRequests(site: FastifyInstance) {
  const runInTurn = createFairQueue(1)
  const waitForTurn = (request: FastifyRequest) => runInTurn(getClientId(request), () => setImmediate())
  const parseJson = promisify(site.getDefaultJsonParser('error', 'ignore'))
  const readJson = async (request: FastifyRequest, text: string) => {
    await waitForTurn(request)
    return text ? parseJson(request, text) : {}
  }
  site.removeAllContentTypeParsers()
  site.addContentTypeParser('application/json', { parseAs: 'string' }, readJson)

  /** Total size in bytes of the bodies in the queue, by client. */
  const queuedBytes = new Map<string, number>()
  site.addHook('onRequest', async (request, { raw: response }) => {
    const size = getBodySize(request)
    if (!size) return
    const clientId = getClientId(request)
    const otherBytes = queuedBytes.get(clientId) ?? 0
    if (otherBytes > MAX_QUEUED_BYTES) refuse(NOT_POSSIBLE, '操作太频繁，请稍后再试')
    queuedBytes.set(clientId, otherBytes + size)
    async function subtractQueuedBytes() {
      const remainingBytes = queuedBytes.get(clientId)! - size
      if (remainingBytes) queuedBytes.set(clientId, remainingBytes)
      else queuedBytes.delete(clientId)
    }
    // Subtracts the size only when it is the client's turn again. If the client has disconnected, the body stays in the
    // queue, and in memory, until then.
    response.once('close', () => void runInTurn(clientId, subtractQueuedBytes))
  })

  return async (request: FastifyRequest) => {
    if (request.body === undefined) await waitForTurn(request)
  }
}

/**
 * Refuses requests that change something if they come from a page of another website. `allowsPackagedApp` also accepts
 * requests from the Android and iOS packages of the app.
 */
export function refuseCrossSiteRequests(site: FastifyInstance, allowsPackagedApp = false) {
  const allowedOrigins = allowsPackagedApp ? PACKAGED_APP_ORIGINS : []

  site.addHook('onRequest', async (request, reply) => {
    const { method, headers } = request
    if (allowedOrigins.includes(headers.origin ?? '')) {
      reply.header('Access-Control-Allow-Origin', headers.origin)
      if (method !== 'OPTIONS') return
      // Answers the preflight request, with which a browser asks for permission.
      return reply
        .header('Access-Control-Allow-Methods', headers['access-control-request-method'])
        .header('Access-Control-Allow-Headers', headers['access-control-request-headers'])
        .header('Access-Control-Max-Age', 7200)
        .code(204)
        .send()
    }
    const isChange = !['GET', 'HEAD'].includes(method)
    if (isChange && !request.routeOptions.config.fromAnywhere && isCrossSite(request))
      refuse(403, '不接受其他网站的请求')
  })
}

/**
 * Returns the size of the request body in bytes. Uploaded files count as 0, because they are written to the disk and
 * have their own limit.
 */
function getBodySize({ headers }: FastifyRequest): number {
  if (headers['content-type']?.startsWith('multipart/')) return 0
  // With chunked encoding the size is not known in advance, so this assumes the largest one.
  return headers['transfer-encoding'] ? MAX_BODY_SIZE : Number(headers['content-length'] ?? 0)
}

/**
 * Limits how much data clients can send, because bodies and all records are kept in memory. Without a signed-in user
 * only short bodies are accepted. Each user has a daily limit.
 */
export function limitRequestData(site: FastifyInstance, store: Store) {
  const receivedBytes = createDailyLimit(store, RECEIVED_BYTES, MAX_BYTES_PER_DAY)

  site.addHook('onRequest', async (request) => {
    if (getBodySize(request) > MAX_GUEST_BODY_SIZE)
      void (readAccessToken(request) ? request.user : refuse(NOT_POSSIBLE, TOO_LONG_MESSAGE))
  })

  site.addHook('preValidation', async (request) => {
    const { method, url, body, routeOptions } = request
    const valueCount = countBodyValues(body)
    if (method === 'GET' || routeOptions.config.open || routeOptions.config.free) return
    const clientId = getClientId(request)
    if (clientId === getClientAddress(request)) return
    if (receivedBytes.isLimitReached(clientId)) refuse(NOT_POSSIBLE, '今天的操作太多了，请明天再来')
    // Counts the URL too, because its parameters can be saved in a record.
    receivedBytes.addToCount(
      clientId,
      BYTES_PER_REQUEST + url.length + getBodySize(request) + BYTES_PER_VALUE * valueCount,
    )
  })
}

/** Refuses requests from a client that doesn't receive its earlier replies, because unsent replies stay in memory. */
export function limitUnsentReplies(api: FastifyInstance) {
  const unsentReplies = new Map<string, Set<ServerResponse>>()
  api.addHook('preHandler', async (request, { raw: response }) => {
    const clientId = getClientId(request)
    const clientReplies = unsentReplies.get(clientId) ?? new Set()
    let byteCount = 0
    for (const reply of clientReplies) byteCount += reply.req.socket.destroyed ? 0 : reply.writableLength
    if (byteCount > MAX_UNSENT_BYTES) refuse(NOT_POSSIBLE, '网络太慢，请稍后再试')
    unsentReplies.set(clientId, clientReplies.add(response))
    response.once('close', () => {
      clientReplies.delete(response)
      if (!clientReplies.size && unsentReplies.get(clientId) === clientReplies) unsentReplies.delete(clientId)
    })
  })
}

/** Compresses long replies. */
export function compressReplies(api: FastifyInstance) {
  api.addHook('onSend', async (request, reply, payload) => {
    const acceptedEncodings = String(request.headers['accept-encoding'])
    if (typeof payload !== 'string' || payload.length < MIN_COMPRESSED_LENGTH || !acceptedEncodings.includes('gzip'))
      return payload
    reply.header('Content-Encoding', 'gzip').header('Vary', 'Accept-Encoding').removeHeader('Content-Length')
    return gzipSync(payload, { level: 1 })
  })
}

/**
 * Returns the number of values in a JSON body. Refuses bodies with too many values or levels, and objects with their
 * own "toString", because converting them to text would fail.
 */
function countBodyValues(body: unknown): number {
  let count = 0
  function countNestedValues(value: unknown, levelsLeft: number) {
    const hasOwnToString = Object.hasOwn(Object(value), 'toString')
    if (++count > MAX_BODY_VALUES || levelsLeft < 0 || hasOwnToString) refuse(400, '内容过于复杂，无法保存')
    if (value instanceof Object) for (const item of Object.values(value)) countNestedValues(item, levelsLeft - 1)
  }
  countNestedValues(body, MAX_BODY_DEPTH)
  return count
}

/**
 * Whether a browser sent the request from a page of another website. Older browsers, and pages without https, send only
 * the `Origin` header.
 */
function isCrossSite({ headers: { origin, host, 'sec-fetch-site': relation } }: FastifyRequest) {
  if (relation) return relation !== 'same-origin' && relation !== 'none'
  return origin !== undefined && origin !== `http://${host}` && origin !== `https://${host}`
}
