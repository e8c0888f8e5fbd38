import type { LoginData } from '../data/users/user'
import { sendHttpRequest, type HttpReply } from '../shell/http'
import { log } from '../shell/log'
import { pathOf } from '../shell/page-stack'
import { getSecret, saveSecret } from '../shell/secrets'
import { runWithLock } from '../shell/storage'
import { AUTH } from './endpoints/users'
import { fillPath } from './fill-path'
import { buildApiUrl, getCurrentConfig } from './environment'
import { getBody, throwNetworkError, readReply } from './read-reply'
import { isOutcomeUnknown, RequestFailure, type ApiResponse } from './reply'
import {
  getCurrentSessionId,
  endSession,
  getAccessToken,
  getRefreshToken,
  isLoggedIn,
  isTokenExpiringSoon,
  saveLoginData,
} from './session'

export interface RequestOptions {
  /** A path from `endpoints/`. Placeholders must have been filled with `fillPath`. */
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** The query of a GET, or the JSON body for other methods. */
  data?: object
  header?: Record<string, string>
  /** Milliseconds. */
  timeout?: number
  /** Sends no token. */
  skipAuth?: boolean
  /** Sends the data of a GET as its JSON body. */
  forceBody?: boolean
  /**
   * For requests that the user doesn't know about, such as usage events: shows no errors, and a 401 doesn't sign out.
   */
  isBackground?: boolean
  /** Shows no error toasts. See `withoutErrorToasts`. */
  isQuiet?: boolean
}

const EXPIRED = '登录已过期，请重新登录'

// ---- Token renewal -----------------------------------------------------------------------------------------------

/**
 * Whether the phone's clock seems to be right. It is wrong if a new token already looks expired. Tokens are then
 * renewed only after a 401, and not shortly before they expire.
 */
let isClockRight = true
/** Number of requests that got a 401 although their token had just been renewed. */
let unauthorizedCount = 0
const MAX_UNAUTHORIZED = 2

function endExpiredSession(): void {
  unauthorizedCount = 0
  endSession({ title: EXPIRED, duration: 2000 }, 2000, { isUnwanted: true })
}

/**
 * Key of a secret with the latest tokens and the refresh token that was used to get them. Another browser window may
 * still read the old tokens from the storage for a moment. Secrets are always up to date, so it finds the new ones
 * here.
 */
const LAST_RENEWAL = 'last_renewal'

async function fetchNewTokens(): Promise<boolean> {
  const spent = getRefreshToken()
  if (!spent) return false
  // False if the user has signed out or changed in the meantime. The new tokens must not be saved then.
  const isSameSession = () => getRefreshToken() === spent
  try {
    const last = JSON.parse((await getSecret(LAST_RENEWAL)) || '{}') as { spent?: string; data?: LoginData }
    const refresh = { url: fillPath(AUTH.REFRESH_TOKEN, { refreshToken: spent }), method: 'POST' } as const
    const isRenewedElsewhere = last.spent === spent && last.data?.accessToken !== getAccessToken()
    const data = isRenewedElsewhere ? last.data : (await request<LoginData>(refresh)).data
    if (!data || !isSameSession()) return false
    saveLoginData(data)
    await saveSecret(LAST_RENEWAL, JSON.stringify({ spent, data }))
    isClockRight = !isTokenExpiringSoon()
    unauthorizedCount = 0
    return true
  } catch (error) {
    log('warn', 'services/request', '刷新登录状态失败:', error)
    if (error instanceof RequestFailure && error.statusCode === 401 && isSameSession()) endExpiredSession()
    return false
  }
}

let runningRenewal: Promise<boolean> | null = null

/** Renews the tokens. A refresh token can be used only once, so simultaneous calls share one request. Never rejects. */
export function refreshAccessToken(): Promise<boolean> {
  const token = getAccessToken()
  // Another browser window may have renewed the tokens while this one was waiting.
  const fetchUnlessRenewed = async () => getAccessToken() !== token || fetchNewTokens()
  runningRenewal ??= runWithLock('renew-tokens', fetchUnlessRenewed).finally(() => (runningRenewal = null))
  return runningRenewal
}

/** Whether the access token must be renewed, because it expires within five minutes. */
const isRenewalDue = () => isLoggedIn() && isClockRight && isTokenExpiringSoon()
export const checkAndRefreshToken = async (): Promise<boolean> => isRenewalDue() && refreshAccessToken()

// ---- Requests ----------------------------------------------------------------------------------------------------

/** Returns the headers for a request, with the user's token if there is one. */
export function getRequestHeaders(skipAuth = false): Record<string, string> {
  const token = skipAuth ? null : getAccessToken()
  return {
    'Content-Type': 'application/json',
    'tenant-id': getCurrentConfig().TENANT_ID || '1',
    ...(token && { Authorization: token, 'x-access-token': token }),
  }
}

/**
 * Creates an id for a request. Browsers repeat a request when the connection breaks. The id tells the backend that it
 * is the same one.
 */
const createIdempotencyKey = (): string => crypto.getRandomValues(new Uint32Array(4)).join('-')

function sendRequest(call: RequestOptions): Promise<HttpReply> {
  const method = call.method ?? 'GET'
  const asQuery = method === 'GET' && !call.forceBody
  return sendHttpRequest({
    url: buildApiUrl(asQuery && call.data ? fillPath(call.url, { ...call.data }) : call.url),
    method,
    headers: {
      ...getRequestHeaders(call.skipAuth),
      ...(method !== 'GET' && { 'Idempotency-Key': createIdempotencyKey() }),
      ...call.header,
    },
    timeout: call.timeout ?? getCurrentConfig().TIMEOUT,
    body: asQuery || (call.forceBody && !call.data) ? undefined : JSON.stringify(call.data ?? {}),
  })
}

/** Whether a reply is a 401. The backend sends it as the HTTP status or as `code` in the body. */
const isUnauthorized = (reply: HttpReply): boolean =>
  reply.status === 401 || (reply.status === 200 && getBody(reply).code === 401)

function createUnauthorizedError(reply?: HttpReply, fallback = EXPIRED): RequestFailure {
  const { code = 401, msg, message } = reply ? getBody(reply) : {}
  return new RequestFailure(401, code, msg || message || fallback, reply?.body)
}

/**
 * Sends a request with the user's token. After a 401 it renews the tokens and sends the request again, or signs the
 * user out. Rejects if the session ends in the meantime, so that nothing is done in the name of the next user.
 */
export async function sendAuthenticated(sendOnce: () => Promise<HttpReply>): Promise<HttpReply> {
  const session = getCurrentSessionId()
  if (isRenewalDue()) await refreshAccessToken()
  for (let isRepeated = false; ; isRepeated = true) {
    if (session !== getCurrentSessionId()) throw createUnauthorizedError()
    const token = getAccessToken()
    const reply = await sendOnce()
    if (!token) return reply
    if (session !== getCurrentSessionId()) throw createUnauthorizedError()
    if (!isUnauthorized(reply)) return reply

    // The tokens were renewed while this request was running, so try again with the new one.
    if (token !== getAccessToken()) continue
    const canRenew = getRefreshToken() !== null
    if (isRepeated || !canRenew) {
      if (!canRenew || ++unauthorizedCount >= MAX_UNAUTHORIZED) endExpiredSession()
      throw createUnauthorizedError(reply)
    }
    const isRenewed = await refreshAccessToken()
    // Not a 401, because pages would treat the user as signed out. The renewal may only have failed for lack of
    // network.
    if (!isRenewed && session === getCurrentSessionId())
      throw new RequestFailure(0, undefined, 'Token刷新失败', reply.body)
  }
}

/**
 * Requests that send a password, an SMS code or a refresh token. A 401 means that this is wrong, not that a session
 * ended.
 */
const CREDENTIAL_PATHS: string[] = [AUTH.LOGIN, AUTH.PHONE_LOGIN, AUTH.SEND_SMS, AUTH.REFRESH_TOKEN]

/** True while `withoutErrorToasts` runs. */
let isQuiet = false

/**
 * Turns off error toasts for the requests that `sendRequests` sends before its first `await`. For data that the app
 * reloads without being asked.
 */
export function withoutErrorToasts<Result>(sendRequests: () => Result): Result {
  isQuiet = true
  try {
    return sendRequests()
  } finally {
    isQuiet = false
  }
}

/**
 * Sends a request to the backend and resolves to the body of the reply. For some errors it shows a toast and resolves
 * to an empty reply, so check `hasSucceeded(reply)`. For others it rejects with a `RequestFailure`.
 */
export async function request<T = unknown>(options: RequestOptions): Promise<ApiResponse<T>> {
  const call = { isQuiet: isQuiet || options.isBackground, ...options }
  const sendOnce = () => sendRequest(call).catch((failure) => throwNetworkError(call, failure))
  const sendsCredentials = CREDENTIAL_PATHS.includes(pathOf(call.url))
  const reply = await (call.skipAuth || call.isBackground || sendsCredentials
    ? sendOnce()
    : sendAuthenticated(sendOnce))
  if (isUnauthorized(reply)) throw createUnauthorizedError(reply, sendsCredentials ? '用户名或密码错误' : EXPIRED)
  return readReply(call, reply)
}

/** The last request to each address whose reply was lost, with its idempotency key. */
const unansweredRequests = new Map<string, { callText: string; key: string }>()

/**
 * Like `request()`, for actions that must not happen twice, such as adding to the cart. If the reply is lost and the
 * user tries again, the backend recognises the request by its key and only repeats the reply.
 */
export async function requestOnce<T>(call: RequestOptions): Promise<ApiResponse<T>> {
  const callText = JSON.stringify(call)
  const last = unansweredRequests.get(call.url)
  const key = last?.callText === callText ? last.key : createIdempotencyKey()
  unansweredRequests.delete(call.url)
  return request<T>({ ...call, header: { 'Idempotency-Key': key } }).catch((failure) => {
    if (isOutcomeUnknown(failure)) unansweredRequests.set(call.url, { callText, key })
    throw failure
  })
}
