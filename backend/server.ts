import './core/time-zone'
import { EventEmitter } from 'node:events'
import multipart from '@fastify/multipart'
import websocket from '@fastify/websocket'
import Fastify, { type FastifyInstance, type FastifyRequest } from 'fastify'
import type { UserInfo } from '../app/data/users/user'
import { accounts } from './users/accounts'
import { activities } from './community/activities'
import { addresses } from './shop/addresses'
import { adverts } from './users/adverts'
import { agreements } from './users/agreements'
import { albums } from './pets/albums'
import { appVersions } from './users/app-versions'
import { assistants } from './ai/assistants'
import { type RouteModule, type Events, Input, NOT_POSSIBLE, Refusal, refuse, TOO_LONG_MESSAGE } from './core/routes'
import { bindings } from './spaces/bindings'
import { cart } from './shop/cart'
import { categories } from './pets/categories'
import { chat } from './chat/chat'
import { addTestControls } from './control'
import { comments } from './community/comments'
import { consumables } from './devices/consumables'
import { coupons } from './shop/coupons'
import { deviceCare } from './devices/device-management'
import { deviceLogs } from './devices/device-logs'
import { deviceReadings } from './devices/device-readings'
import { devices } from './devices/devices'
import { dictionaries } from './core/dictionaries'
import {
  compressReplies,
  refuseCrossSiteRequests,
  MAX_BODY_SIZE,
  limitRequestData,
  createHttpServer,
  limitUnsentReplies,
  queueRequests,
  readAccessToken,
} from './core/request-limits'
import { feedback } from './users/feedback'
import { files, MAX_FILE_SIZE } from './core/files'
import { goods } from './shop/goods'
import { growth } from './pets/growth'
import { newDevices } from './devices/new-devices'
import { knowledge } from './pets/knowledge'
import { notices } from './users/notices'
import { orders } from './shop/orders'
import { payment } from './shop/payment'
import { people } from './community/people'
import { pets } from './pets/pets'
import { pointMall } from './shop/point-mall'
import { points } from './users/points'
import { profiles } from './users/profiles'
import { productFiles } from './devices/product-files'
import { posts } from './community/posts'
import { pictureTasks } from './ai/picture-tasks'
import { push } from './core/push'
import { questions } from './community/questions'
import { reactions } from './community/reactions'
import { handleIdempotencyKeys } from './core/idempotency'
import { reviews } from './shop/reviews'
import { rewards } from './shop/rewards'
import { scenes } from './devices/scenes'
import { createSessions } from './users/sessions'
import { shares } from './spaces/shares'
import { signIn } from './users/sign-in'
import { builtApp } from './core/site'
import { spaces } from './spaces/spaces'
import { stickerAgent } from './ai/sticker-agent'
import { Store } from './core/store'
import { surveys } from './ai/surveys'
import { topics } from './community/topics'
import { usage } from './users/usage'

/** All route modules. Add new ones here. */
const routeModules: RouteModule[] = [
  signIn,
  accounts,
  profiles,
  agreements,
  appVersions,
  push,
  notices,
  dictionaries,
  adverts,
  usage,
  files,
  chat,
  categories,
  spaces,
  bindings,
  shares,
  pets,
  knowledge,
  albums,
  growth,
  devices,
  deviceCare,
  newDevices,
  deviceLogs,
  deviceReadings,
  consumables,
  productFiles,
  scenes,
  points,
  goods,
  reviews,
  pointMall,
  coupons,
  rewards,
  cart,
  addresses,
  payment,
  orders,
  posts,
  comments,
  questions,
  people,
  reactions,
  topics,
  activities,
  feedback,
  pictureTasks,
  stickerAgent,
  surveys,
  assistants,
  builtApp,
]

declare module 'fastify' {
  interface FastifyRequest {
    /** The signed-in user. If nobody is signed in, reading this property refuses the request with code 401. */
    user: UserInfo
    input: Input
  }
  interface FastifyContextConfig {
    /** True if the route needs no signed-in user. Use `publicRoute`. */
    open?: boolean
    /** True if pages of other websites may send this request. Only for routes that don't use the signed-in user. */
    fromAnywhere?: boolean
    /**
     * True if requests don't count towards the user's daily limit, because a page sends them every few seconds. Only
     * for routes that save nothing.
     */
    free?: boolean
  }
}

const ERROR_MESSAGES: Record<number, string> = { 400: '请求参数不正确', 500: '系统异常' }

/** How long running requests and websockets may continue while the backend closes, in milliseconds. */
const SHUTDOWN_TIMEOUT_MS = 2000

export interface ServerOptions {
  dataDir: string
  /** Adds the routes for tests from `control.ts`. */
  control?: boolean
  /** Also accepts requests from the Android and iOS packages of the app. */
  packagedApp?: boolean
}

/** Creates the server with all routes and opens the data in `dataDir`. Call `listen` to start it. */
export async function buildServer({ dataDir, control, packagedApp }: ServerOptions) {
  const store = new Store(dataDir)
  const bus = new EventEmitter<Events>()
  const sessions = createSessions(store)

  const site = Fastify({
    bodyLimit: MAX_BODY_SIZE,
    serverFactory: createHttpServer,
    // Trusts a proxy on this machine, such as one for https, to say the IP address and the host name of the client.
    // Otherwise all phones would seem to have the same address.
    trustProxy: 'loopback',
    routerOptions: { ignoreDuplicateSlashes: true, ignoreTrailingSlash: true },
    // Browsers can't send a GET request with a body. The app sends a POST request instead, with the method GET in a
    // header.
    rewriteUrl(request) {
      if (request.method === 'POST' && request.headers['x-http-method-override'] === 'GET') request.method = 'GET'
      return request.url!
    },
  })
  site.addHttpMethod('GET', { hasBody: true, overrideExisting: true })
  refuseCrossSiteRequests(site, packagedApp)

  function requireSignedInUser(this: FastifyRequest) {
    return sessions.findUser(readAccessToken(this)) ?? refuse(401, '账号未登录')
  }
  site.decorateRequest('user', { getter: requireSignedInUser })
  function mergeParameters(this: FastifyRequest) {
    return new Input({ ...omitEmptyValues(this.query), ...(this.body as object), ...(this.params as object) })
  }
  site.decorateRequest('input', { getter: mergeParameters })

  const waitForTurn = queueRequests(site)
  limitRequestData(site, store)

  site.setErrorHandler(async (error: Error & { statusCode?: number; code?: unknown }, request, reply) => {
    // Waits here for the changes of the request, and ignores an error. Otherwise the `onSend` hook would throw the same
    // error and replace this reply.
    await store.waitUntilSaved().catch(() => {})
    const sendRefusal = (code: unknown, msg: string) => reply.code(200).send({ code, msg, data: null })
    if (error instanceof Refusal) return sendRefusal(error.code, error.message)
    if (['SQLITE_FULL', 'ENOSPC'].includes(String(error.code)))
      return sendRefusal(NOT_POSSIBLE, '服务器空间已满，内容没有保存')
    // Sent as a refusal, because for HTTP 413 the app would report a problem with the server.
    if (error.statusCode === 413) return sendRefusal(NOT_POSSIBLE, TOO_LONG_MESSAGE)
    const status = error.statusCode ?? 500
    if (status >= 500) console.error(request.method, request.url.split('?')[0], error)
    return reply
      .code(status)
      .send({ code: status, msg: ERROR_MESSAGES[status] ?? ERROR_MESSAGES[status < 500 ? 400 : 500], data: null })
  })

  function closeOpenConnections() {
    site.server.closeAllConnections()
    for (const socket of site.websocketServer.clients) socket.terminate()
  }
  site.addHook('preClose', async () => void setTimeout(closeOpenConnections, SHUTDOWN_TIMEOUT_MS).unref())
  site.addHook('onClose', () => store.close())

  // Form fields next to an uploaded file are kept in memory, so their number and length are limited.
  await site.register(multipart, {
    limits: { fileSize: MAX_FILE_SIZE, files: 1, fields: 10, fieldSize: 1000, parts: 11 },
  })
  await site.register(websocket, { options: { maxPayload: MAX_BODY_SIZE } })
  // Must come before `api` is created, because `api` inherits only the hooks that exist by then.
  if (control) addTestControls(site, { store, bus })
  let api!: FastifyInstance
  await site.register(async (apiScope) => void (api = apiScope), { prefix: '/api' })
  api.addHook('preHandler', async (request) => {
    if (!request.routeOptions.config.open) void request.user
    await waitForTurn(request)
  })
  api.addHook('onRoute', (route) => {
    const { handler } = route
    route.handler = function (...call) {
      return store.runTransaction(() => handler.apply(this, call))
    }
  })
  handleIdempotencyKeys(api, store)
  // Reads the rest of a refused upload. Otherwise the next request on the same connection would have to wait.
  api.addHook('onResponse', async ({ raw }) => void raw.unpipe().resume())
  // Sends each reply only after all changes are on the disk, so that a crash can't undo what the client was told.
  api.addHook('onSend', () => store.waitUntilSaved())
  for (const addRoutes of routeModules) {
    await addRoutes({ api, site, store, bus, dataDir })
    // Lets the start fail if the disk is full. Otherwise the backend would run without the sample content.
    await store.waitUntilSaved()
  }
  compressReplies(api)
  limitUnsentReplies(api)
  return site
}

/** Returns the query without empty parameters. The app sends missing values as "null" or "undefined". */
function omitEmptyValues(query: unknown) {
  return Object.fromEntries(
    Object.entries(query as object).filter(([, value]) => !['', 'null', 'undefined'].includes(value)),
  )
}
