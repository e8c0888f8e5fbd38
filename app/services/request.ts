import type { LoginData } from '../data/users/user'
import { sendHttpRequest, type HttpReply } from '../shell/http'
import { log } from '../shell/log'
import { removeQuery } from '../shell/page-stack'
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
 * Name of the secret with the latest tokens and the refresh token that was used to get them. After a renewal, other
 * browser windows may still read the old tokens from the storage for a moment, but they always read the latest secret.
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
  const fetchNewTokensUnlessRenewed = async () => getAccessToken() !== token || fetchNewTokens()
  runningRenewal ??= runWithLock('renew-tokens', fetchNewTokensUnlessRenewed).finally(() => (runningRenewal = null))
  return runningRenewal
}

/** Whether the access token must be renewed, because it expires within five minutes. */
const isTokenRenewalDue = () => isLoggedIn() && isClockRight && isTokenExpiringSoon()
/** Renews the tokens if that is due. Resolves to true if there are new ones. */
export const checkAndRefreshToken = async (): Promise<boolean> => isTokenRenewalDue() && refreshAccessToken()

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

function sendRequest(options: RequestOptions): Promise<HttpReply> {
  const method = options.method ?? 'GET'
  const asQuery = method === 'GET' && !options.forceBody
  return sendHttpRequest({
    url: buildApiUrl(asQuery && options.data ? fillPath(options.url, { ...options.data }) : options.url),
    method,
    headers: {
      ...getRequestHeaders(options.skipAuth),
      ...(method !== 'GET' && { 'Idempotency-Key': createIdempotencyKey() }),
      ...options.header,
    },
    timeout: options.timeout ?? getCurrentConfig().TIMEOUT,
    body: asQuery || (options.forceBody && !options.data) ? undefined : JSON.stringify(options.data ?? {}),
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
export async function sendWithTokenRenewal(sendWithCurrentToken: () => Promise<HttpReply>): Promise<HttpReply> {
  const session = getCurrentSessionId()
  if (isTokenRenewalDue()) await refreshAccessToken()
  for (let isRepeated = false; ; isRepeated = true) {
    if (session !== getCurrentSessionId()) throw createUnauthorizedError()
    const token = getAccessToken()
    const reply = await sendWithCurrentToken()
    if (!token) return reply
    if (session !== getCurrentSessionId()) throw createUnauthorizedError()
    if (!isUnauthorized(reply)) return reply

    // The tokens were renewed while this request was running, so send it again with the new access token.
    if (token !== getAccessToken()) continue
    const canRenew = getRefreshToken() !== null
    if (isRepeated || !canRenew) {
      if (!canRenew || ++unauthorizedCount >= MAX_UNAUTHORIZED) endExpiredSession()
      throw createUnauthorizedError(reply)
    }
    const isRenewed = await refreshAccessToken()
    // Throws no 401 error, because pages would then treat the user as signed out. Perhaps the renewal has only failed
    // because the phone is offline.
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
  const fullOptions = { isQuiet: isQuiet || options.isBackground, ...options }
  const sendOrThrowNetworkError = () =>
    sendRequest(fullOptions).catch((failure) => throwNetworkError(fullOptions, failure))
  const sendsCredentials = CREDENTIAL_PATHS.includes(removeQuery(fullOptions.url))
  const reply = await (fullOptions.skipAuth || fullOptions.isBackground || sendsCredentials
    ? sendOrThrowNetworkError()
    : sendWithTokenRenewal(sendOrThrowNetworkError))
  if (isUnauthorized(reply)) throw createUnauthorizedError(reply, sendsCredentials ? '用户名或密码错误' : EXPIRED)
  return readReply(fullOptions, reply)
}

/** For each URL, the last request whose reply was lost, with its idempotency key. */
const unansweredRequests = new Map<string, { requestText: string; key: string }>()

/**
 * Like `request()`, for actions that must not happen twice, such as adding to the cart. If the reply is lost and the
 * user tries again, the backend recognises the request by its key and only repeats the reply.
 */
export async function requestWithoutDuplicates<T>(options: RequestOptions): Promise<ApiResponse<T>> {
  const requestText = JSON.stringify(options)
  const last = unansweredRequests.get(options.url)
  const key = last?.requestText === requestText ? last.key : createIdempotencyKey()
  unansweredRequests.delete(options.url)
  return request<T>({ ...options, header: { 'Idempotency-Key': key } }).catch((failure) => {
    if (isOutcomeUnknown(failure)) unansweredRequests.set(options.url, { requestText, key })
    throw failure
  })
}
