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
import { type Area, type Events, Input, NOT_POSSIBLE, Refusal, refuse, TOO_LONG } from './core/area'
import { bindings } from './spaces/bindings'
import { cart } from './shop/cart'
import { categories } from './pets/categories'
import { chat } from './chat/chat'
import { addSwitchboard } from './control'
import { comments } from './community/comments'
import { consumables } from './devices/consumables'
import { coupons } from './shop/coupons'
import { deviceCare } from './devices/device-care'
import { deviceLogs } from './devices/device-logs'
import { deviceReadings } from './devices/device-readings'
import { devices } from './devices/devices'
import { dictionaries } from './core/dictionaries'
import {
  compressAnswers,
  guardEntrance,
  LARGEST_BODY,
  limitCalls,
  openDoor,
  limitUnread,
  takeTurns,
  tokenOf,
} from './core/door'
import { feedback } from './users/feedback'
import { files, LARGEST_FILE } from './core/files'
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
import { answerRepeats } from './core/repeats'
import { reviews } from './shop/reviews'
import { rewards } from './shop/rewards'
import { scenes } from './devices/scenes'
import { sessionsOf } from './users/sessions'
import { shares } from './spaces/shares'
import { signIn } from './users/sign-in'
import { builtApp } from './core/site'
import { spaces } from './spaces/spaces'
import { stickerAgent } from './ai/sticker-agent'
import { Store } from './core/store'
import { surveys } from './ai/surveys'
import { topics } from './community/topics'
import { usage } from './users/usage'

/** Every area of the backend. A new one is a file of its own and a line here. */
const areas: Area[] = [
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
    /** The signed-in user; reading it without one refuses the call. */
    user: UserInfo
    input: Input
  }
  interface FastifyContextConfig {
    open?: boolean
    /** Pages of other sites may call it, too; it acts in nobody's name. */
    fromAnywhere?: boolean
    /** A page asks every few seconds and changes nothing: counted, it would use up a long day's share. */
    free?: boolean
  }
}

const MESSAGES: Record<number, string> = { 400: '请求参数不正确', 500: '系统异常' }

/** How long calls and websockets may still take when the backend ends. */
const FAREWELL = 2000

export interface ServerOptions {
  dataDir: string
  /** Adds the switchboard for tests. */
  control?: boolean
  /** Answers the app in its packages for phones, too. */
  packagedApp?: boolean
}

export async function buildServer({ dataDir, control, packagedApp }: ServerOptions) {
  const store = new Store(dataDir)
  const bus = new EventEmitter<Events>()
  const sessions = sessionsOf(store)

  const site = Fastify({
    bodyLimit: LARGEST_BODY,
    serverFactory: openDoor,
    // A proxy on this machine, such as one for https, says who calls and by which address. Else all phones would be
    // one.
    trustProxy: 'loopback',
    routerOptions: { ignoreDuplicateSlashes: true, ignoreTrailingSlash: true },
    // A browser cannot send a GET with a body: the app sends it as POST and names the method it means.
    rewriteUrl(request) {
      if (request.method === 'POST' && request.headers['x-http-method-override'] === 'GET') request.method = 'GET'
      return request.url!
    },
  })
  site.addHttpMethod('GET', { hasBody: true, overrideExisting: true })
  guardEntrance(site, packagedApp)

  site.decorateRequest('user', {
    getter(this: FastifyRequest) {
      return sessions.userOf(tokenOf(this)) ?? refuse(401, '账号未登录')
    },
  })
  site.decorateRequest('input', {
    getter(this: FastifyRequest) {
      return new Input({ ...given(this.query), ...(this.body as object), ...(this.params as object) })
    },
  })

  const waitForTurn = takeTurns(site)
  limitCalls(site, store)

  site.setErrorHandler(async (error: Error & { statusCode?: number; code?: unknown }, request, reply) => {
    // If what the call wrote can't be saved, `onSend` below must not hear of it: that would replace the answer from
    // here.
    await store.saved().catch(() => {})
    const refusal = (code: unknown, msg: string) => reply.code(200).send({ code, msg, data: null })
    if (error instanceof Refusal) return refusal(error.code, error.message)
    if (['SQLITE_FULL', 'ENOSPC'].includes(String(error.code)))
      return refusal(NOT_POSSIBLE, '服务器空间已满，内容没有保存')
    // As a refusal, or the app would speak of trouble with the server.
    if (error.statusCode === 413) return refusal(NOT_POSSIBLE, TOO_LONG)
    const status = error.statusCode ?? 500
    if (status >= 500) console.error(request.method, request.url.split('?')[0], error)
    return reply
      .code(status)
      .send({ code: status, msg: MESSAGES[status] ?? MESSAGES[status < 500 ? 400 : 500], data: null })
  })

  site.addHook('preClose', async () => {
    setTimeout(() => {
      site.server.closeAllConnections()
      for (const socket of site.websocketServer.clients) socket.terminate()
    }, FAREWELL).unref()
  })
  site.addHook('onClose', () => store.close())

  // Fields beside a file are held in memory, so they are few and short.
  await site.register(multipart, {
    limits: { fileSize: LARGEST_FILE, files: 1, fields: 10, fieldSize: 1000, parts: 11 },
  })
  await site.register(websocket, { options: { maxPayload: LARGEST_BODY } })
  // Before `api` is made: it takes over only those hooks that are here by then.
  if (control) addSwitchboard(site, { store, bus })
  let api!: FastifyInstance
  await site.register(async (scope) => void (api = scope), { prefix: '/api' })
  api.addHook('preHandler', async (request) => {
    if (!request.routeOptions.config.open) void request.user
    await waitForTurn(request)
  })
  api.addHook('onRoute', (route) => {
    const { handler } = route
    route.handler = function (...call) {
      return store.run(() => handler.apply(this, call))
    }
  })
  answerRepeats(api, store)
  // An upload may be refused before all of it has come. Unless its rest is read, the connection's next call waits.
  api.addHook('onResponse', async ({ raw }) => void raw.unpipe().resume())
  // Whoever gets an answer may rely on it: nothing is told that a crash could undo.
  api.addHook('onSend', () => store.saved())
  for (const area of areas) {
    await area({ api, site, store, bus, dataDir })
    // On a full disk the start fails here, instead of going on without sample content.
    await store.saved()
  }
  compressAnswers(api)
  limitUnread(api)
  return site
}

/** Query values that mean "not given" are left out. */
function given(query: unknown) {
  return Object.fromEntries(
    Object.entries(query as object).filter(([, value]) => !['', 'null', 'undefined'].includes(value)),
  )
}
