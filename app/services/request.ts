import type { LoginData } from '../data/users/user'
import { send, type HttpReply } from '../shell/http'
import { log } from '../shell/log'
import { pathOf } from '../shell/page-stack'
import { getSecret, keepSecret } from '../shell/secrets'
import { oneWindowAtATime } from '../shell/storage'
import { AUTH } from './endpoints/users'
import { fillPath } from './fill-path'
import { buildApiUrl, getCurrentConfig } from './environment'
import { bodyOf, failUnanswered, readReply } from './read-reply'
import { isOutcomeUnknown, RequestFailure, type ApiResponse } from './reply'
import {
  currentSession,
  endSession,
  getAccessToken,
  getRefreshToken,
  isLoggedIn,
  isTokenExpiringSoon,
  saveLoginData,
} from './session'

export interface RequestOptions {
  /** A path of `endpoints/`, its placeholders filled by `fillPath`. */
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** GET: the query. Every other method: the JSON body. */
  data?: object
  header?: Record<string, string>
  /** Milliseconds. */
  timeout?: number
  /** Sends no token. */
  skipAuth?: boolean
  /** Sends the data of a GET as its JSON body. */
  forceBody?: boolean
  /** Nobody waits for it: it shows nothing and leaves the sign-in alone. */
  unnoticed?: boolean
  /** The user has not asked for it and hears of no trouble; see `quietly`. */
  isQuiet?: boolean
}

const EXPIRED = '登录已过期，请重新登录'

// ---- The renewal of the sign-in ----------------------------------------------------------------------------------

/** False once a token that has just come seems to have ended: the phone's clock is wrong, and only a 401 counts. */
let isClockRight = true
/** Calls refused although their token was new. */
let refusals = 0
const MOST_REFUSALS = 2

function signOutExpired(): void {
  refusals = 0
  endSession({ title: EXPIRED, duration: 2000 }, 2000, { isUnwanted: true })
}

/**
 * What the last refresh brought, and the refresh token that it spent. Another window may read the old tokens in the
 * storage for a moment longer, but never an old secret.
 */
const LAST_RENEWAL = 'last_renewal'

async function fetchNewTokens(): Promise<boolean> {
  const spent = getRefreshToken()
  if (!spent) return false
  // Whoever signed out, or in as somebody else, meanwhile stays so.
  const isCurrent = () => getRefreshToken() === spent
  try {
    const last = JSON.parse((await getSecret(LAST_RENEWAL)) || '{}') as { spent?: string; data?: LoginData }
    const refresh = { url: fillPath(AUTH.REFRESH_TOKEN, { refreshToken: spent }), method: 'POST' } as const
    const isNews = last.spent === spent && last.data?.accessToken !== getAccessToken()
    const data = isNews ? last.data : (await request<LoginData>(refresh)).data
    if (!data || !isCurrent()) return false
    saveLoginData(data)
    await keepSecret(LAST_RENEWAL, JSON.stringify({ spent, data }))
    isClockRight = !isTokenExpiringSoon()
    refusals = 0
    return true
  } catch (error) {
    log('warn', 'services/request', '刷新登录状态失败:', error)
    if (error instanceof RequestFailure && error.statusCode === 401 && isCurrent()) signOutExpired()
    return false
  }
}

let renewal: Promise<boolean> | null = null

/** Renews the tokens; a refresh token serves once, so all callers share one refresh. Never rejects. */
export function refreshAccessToken(): Promise<boolean> {
  const token = getAccessToken()
  // Another window may have been quicker.
  const fetchUnlessThere = async () => getAccessToken() !== token || fetchNewTokens()
  renewal ??= oneWindowAtATime('renew-tokens', fetchUnlessThere).finally(() => (renewal = null))
  return renewal
}

/** The tokens end within five minutes. */
const isRenewalDue = () => isLoggedIn() && isClockRight && isTokenExpiringSoon()
export const checkAndRefreshToken = async (): Promise<boolean> => isRenewalDue() && refreshAccessToken()

// ---- One call ----------------------------------------------------------------------------------------------------

/** The headers of every call, with the user's token while there is one. */
export function getRequestHeaders(skipAuth = false): Record<string, string> {
  const token = skipAuth ? null : getAccessToken()
  return {
    'Content-Type': 'application/json',
    'tenant-id': getCurrentConfig().TENANT_ID || '1',
    ...(token && { Authorization: token, 'x-access-token': token }),
  }
}

/** Browsers repeat a call by themselves when the connection breaks; by this the backend knows it again. */
const newKey = (): string => crypto.getRandomValues(new Uint32Array(4)).join('-')

function sendCall(call: RequestOptions): Promise<HttpReply> {
  const method = call.method ?? 'GET'
  const asQuery = method === 'GET' && !call.forceBody
  return send({
    url: buildApiUrl(asQuery && call.data ? fillPath(call.url, { ...call.data }) : call.url),
    method,
    headers: {
      ...getRequestHeaders(call.skipAuth),
      ...(method !== 'GET' && { 'Idempotency-Key': newKey() }),
      ...call.header,
    },
    timeout: call.timeout ?? getCurrentConfig().TIMEOUT,
    body: asQuery || (call.forceBody && !call.data) ? undefined : JSON.stringify(call.data ?? {}),
  })
}

/** The backend says it as HTTP status or as business code. */
const isUnauthorized = (reply: HttpReply): boolean =>
  reply.status === 401 || (reply.status === 200 && bodyOf(reply).code === 401)

function unauthorized(reply?: HttpReply, fallback = EXPIRED): RequestFailure {
  const { code = 401, msg, message } = reply ? bodyOf(reply) : {}
  return new RequestFailure(401, code, msg || message || fallback, reply?.body)
}

/**
 * Sends a call in the name of the user, again with new tokens where the old ones had ended. Whatever a 401 means is
 * decided here. Fails when the session has ended: nothing may be done, or follow, in the name of the next user.
 */
export async function sendSignedIn(sendOnce: () => Promise<HttpReply>): Promise<HttpReply> {
  const session = currentSession()
  if (isRenewalDue()) await refreshAccessToken()
  for (let isRepeated = false; ; isRepeated = true) {
    if (session !== currentSession()) throw unauthorized()
    const token = getAccessToken()
    const reply = await sendOnce()
    if (!token) return reply
    if (session !== currentSession()) throw unauthorized()
    if (!isUnauthorized(reply)) return reply

    // The tokens were renewed while the call was under way.
    if (token !== getAccessToken()) continue
    const canRenew = getRefreshToken() !== null
    if (isRepeated || !canRenew) {
      if (!canRenew || ++refusals >= MOST_REFUSALS) signOutExpired()
      throw unauthorized(reply)
    }
    const isRenewed = await refreshAccessToken()
    // Pages take a 401 for the end of the sign-in, which may well be good and only could not be renewed just now.
    if (!isRenewed && session === currentSession()) throw new RequestFailure(0, undefined, 'Token刷新失败', reply.body)
  }
}

/** They prove who the user is, so their 401 says nothing of the stored sign-in. */
const PROOFS: string[] = [AUTH.LOGIN, AUTH.PHONE_LOGIN, AUTH.SEND_SMS, AUTH.REFRESH_TOKEN]

let isQuiet = false
/** For what the app asks again by itself: of the calls that `ask` sends at once the user hears no trouble. */
export function quietly<Result>(ask: () => Result): Result {
  isQuiet = true
  try {
    return ask()
  } finally {
    isQuiet = false
  }
}

/**
 * The one way to the backend. Resolves with the whole reply, or with an empty record for refusals that the user has
 * already been told; test `succeeded(reply)`. Fails with a `RequestFailure` for other refusals.
 */
export async function request<T = unknown>(options: RequestOptions): Promise<ApiResponse<T>> {
  const call = { isQuiet: isQuiet || options.unnoticed, ...options }
  const sendOnce = () => sendCall(call).catch((failure) => failUnanswered(call, failure))
  const isProof = PROOFS.includes(pathOf(call.url))
  const reply = await (call.skipAuth || call.unnoticed || isProof ? sendOnce() : sendSignedIn(sendOnce))
  if (isUnauthorized(reply)) throw unauthorized(reply, isProof ? '用户名或密码错误' : EXPIRED)
  return readReply(call, reply)
}

/** Calls whose answer was lost, by their address, and the keys by which the backend knows them again. */
const unanswered = new Map<string, { told: string; key: string }>()

/** For what must not happen twice: the same call again after a lost answer gets the answer to the first. */
export async function requestOnce<T>(call: RequestOptions): Promise<ApiResponse<T>> {
  const told = JSON.stringify(call)
  const last = unanswered.get(call.url)
  const key = last?.told === told ? last.key : newKey()
  unanswered.delete(call.url)
  return request<T>({ ...call, header: { 'Idempotency-Key': key } }).catch((failure) => {
    if (isOutcomeUnknown(failure)) unanswered.set(call.url, { told, key })
    throw failure
  })
}
