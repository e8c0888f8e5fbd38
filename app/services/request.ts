import type { LoginData } from '../data/user'
import { SIGN_IN_PAGE } from '../routes'
import { showToast, type ToastOptions } from '../shell/feedback'
import { send, type HttpReply } from '../shell/http'
import { log } from '../shell/log'
import { pathOf, reLaunch, topPage } from '../shell/page-stack'
import { API_ENDPOINTS, fillPath } from './endpoints'
import { buildApiUrl, getAppVersion, getCurrentConfig } from './environment'
import { RequestFailure, type ApiResponse } from './reply'
import {
  clearAuthStorage,
  getAccessToken,
  getRefreshToken,
  isLoggedIn,
  isTokenExpiringSoon,
  saveLoginData,
} from './session'

export interface RequestOptions {
  /** A path of `API_ENDPOINTS`, its placeholders filled by `fillPath`. */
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
}

interface Call extends RequestOptions {
  isRetry?: boolean
}

const { AUTH, USER_TRACK } = API_ENDPOINTS
const EXPIRED = '登录已过期，请重新登录'
const SIGN_IN_CALLS: string[] = [AUTH.LOGIN, AUTH.PHONE_LOGIN]

const isRefreshCall = (url: string) => url.includes('/auth/refresh-token')
const isTrackerCall = (url: string) => url.includes(USER_TRACK.SEND)
/** Asked every few seconds: a dead network would show nothing but its toasts. */
const isDevicePoll = (url: string) => /\/instance\/[^/]+\/(state|properties\/latest)$/.test(url)
const sendsBodyOnGet = (call: Call) => !!call.forceBody && (call.method ?? 'GET') === 'GET'

// ---- What the user and the usage tracker hear of trouble ---------------------------------------------------------

type TroubleReporter = (eventName: string, data: Record<string, unknown>) => void
let reportTrouble: TroubleReporter = () => {}
/** The usage tracker, which itself sends through this client, takes the backend's troubles from here. */
export const reportTroubleTo = (reporter: TroubleReporter): void => void (reportTrouble = reporter)

const TROUBLE_PAUSE = 30_000
let lastTroubleToast = -Infinity

/** One toast in half a minute, whatever the trouble. True when it showed. */
function troubleToast(call: Call, toast: ToastOptions): boolean {
  if (isTrackerCall(call.url) || Date.now() - lastTroubleToast <= TROUBLE_PAUSE) return false
  lastTroubleToast = Date.now()
  showToast({ position: 'bottom', ...toast })
  return true
}

function report(name: string, call: Call, code: unknown, msg: string): void {
  if (isTrackerCall(call.url)) return
  reportTrouble(`服务器异常-${name}`, {
    source: '请求控制器',
    url: pathOf(buildApiUrl(call.url)),
    code: code ?? '未知错误',
    msg,
    appVersion: getAppVersion(),
    timestamp: Date.now(),
  })
}

// ---- The sign-in and its renewal ---------------------------------------------------------------------------------

/** Retries that met a 401 again, and refreshes that failed, since the last good one. */
let failures = 0
const FAILURE_LIMIT = 2
let refreshInFlight: Promise<boolean> | null = null

const refreshUrl = (refreshToken: string | null) => fillPath(AUTH.REFRESH_TOKEN, { refreshToken })

async function renewSession(): Promise<boolean> {
  const sent = getRefreshToken()
  if (!sent) return false
  try {
    const { data } = await request<LoginData>({ url: refreshUrl(sent), method: 'POST' })
    // Whoever signed out, or in as somebody else, meanwhile stays so.
    if (!data || getRefreshToken() !== sent) return false
    saveLoginData(data)
    failures = 0
    return true
  } catch (error) {
    log('warn', 'services/request', '刷新登录状态失败:', error)
    return false
  }
}

/** Renews the tokens; a refresh token serves once, so all callers share one refresh. Never rejects. */
export function refreshAccessToken(): Promise<boolean> {
  refreshInFlight ??= renewSession().finally(() => (refreshInFlight = null))
  return refreshInFlight
}

/** Renews the tokens when they end within five minutes. */
export const checkAndRefreshToken = async (): Promise<boolean> =>
  isLoggedIn() && isTokenExpiringSoon() && refreshAccessToken()

function needsFreshToken({ url, skipAuth }: Call): boolean {
  if (skipAuth || isRefreshCall(url) || [...SIGN_IN_CALLS, AUTH.SEND_SMS].includes(url)) return false
  // Events leave when the app is closed. The answer to a refresh begun then would be lost, and the sign-in with it.
  return !isTrackerCall(url) && isTokenExpiringSoon()
}

function forceSignOut(): void {
  clearAuthStorage()
  showToast({ title: EXPIRED, duration: 2000 })
  setTimeout(() => {
    // The user may have found the way back alone.
    const isSigningIn = `/${topPage()?.route}` === SIGN_IN_PAGE
    if (!isSigningIn && !isLoggedIn()) void reLaunch(SIGN_IN_PAGE)
  }, 2000)
}

/** A 401, as HTTP status or as business code: one refresh, one retry, in the end a sign-out. */
async function renewAndRetry<T>(call: Call, reply: HttpReply, body: ApiResponse): Promise<ApiResponse<T>> {
  const isBusiness = reply.status === 200
  const bodyOnGet = sendsBodyOnGet(call)
  const told = isBusiness ? serverMessage(body, bodyOnGet) : body.message || body.msg
  const fail = (message: string, code: number | string | undefined = isBusiness ? 401 : (body.code ?? 401)): never => {
    throw new RequestFailure(401, code, message, reply.body)
  }

  if (SIGN_IN_CALLS.includes(call.url)) {
    return fail(told || '用户名或密码错误', isBusiness ? 401 : undefined)
  }
  if (isRefreshCall(call.url)) {
    failures = 0
    // Whoever signed out, or in as somebody else, meanwhile hears nothing of it.
    const isCurrent = call.url === refreshUrl(getRefreshToken())
    if (isCurrent && isBusiness) forceSignOut()
    else if (isCurrent) showToast({ title: EXPIRED, duration: 2000 })
    return fail(told || '登录已过期')
  }
  if (bodyOnGet && isBusiness && failures >= FAILURE_LIMIT) {
    failures = 0
    forceSignOut()
    return fail(told!)
  }
  if (call.isRetry) {
    const outright = bodyOnGet && !isBusiness
    if (!outright) failures++
    if (outright || (!bodyOnGet && failures >= FAILURE_LIMIT)) {
      failures = 0
      forceSignOut()
    }
    return fail(told || '登录已过期')
  }

  const joined = refreshInFlight !== null
  if (await refreshAccessToken()) return exchange({ ...call, isRetry: true })
  if (bodyOnGet && isBusiness) return fail(told!)
  if (joined) return fail(isBusiness ? EXPIRED : told || '登录已过期')
  failures++
  return fail('Token刷新失败')
}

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

function isSuccess(body: ApiResponse, bodyOnGet: boolean): boolean {
  const { code, status, success, result } = body
  if ([0, 200, 'SUCCESS', 'success'].includes(code!) || status === 200 || success === true) return true
  if (result === undefined || result === null) return false
  if (typeof code === 'string' && code.includes('failed')) return false
  return bodyOnGet || Number(code) !== 10000
}

const serverMessage = (body: ApiResponse, bodyOnGet: boolean): string =>
  (bodyOnGet ? body.message || body.msg : body.msg || body.message) || body.error || '请求失败'

function sendCall(call: Call): Promise<HttpReply> {
  const method = call.method ?? 'GET'
  const asQuery = method === 'GET' && !call.forceBody
  return send({
    url: buildApiUrl(asQuery && call.data ? fillPath(call.url, { ...call.data }) : call.url),
    method,
    headers: { ...getRequestHeaders(call.skipAuth), ...call.header },
    timeout: call.timeout ?? getCurrentConfig().TIMEOUT,
    body: asQuery || (call.forceBody && !call.data) ? undefined : JSON.stringify(call.data ?? {}),
  })
}

async function exchange<T>(call: Call): Promise<ApiResponse<T>> {
  const bodyOnGet = sendsBodyOnGet(call)
  let reply: HttpReply
  try {
    reply = await sendCall(call)
  } catch (failure) {
    log('warn', 'services/request', call.method ?? 'GET', pathOf(call.url), failure)
    if (bodyOnGet) throw new Error(/timeout/.test(String(failure)) ? '请求超时' : '网络请求失败', { cause: failure })
    if (!isDevicePoll(call.url)) troubleToast(call, { title: '网络开小差了！', duration: 2000 })
    throw failure
  }

  const isRecord = typeof reply.body === 'object' && reply.body !== null
  const body = (isRecord ? reply.body : {}) as ApiResponse<T>
  if (reply.status === 200 && isRecord && isSuccess(body, bodyOnGet)) return body
  log('warn', 'services/request', call.method ?? 'GET', pathOf(call.url), reply.status, body.code)
  if (reply.status === 401 || (reply.status === 200 && body.code === 401)) return renewAndRetry(call, reply, body)
  return bodyOnGet ? refuseBodyOnGet(reply, body) : refuse(call, reply, body)
}

/** A refusal that is no 401: some are answered here, so that the caller gets an empty record. */
function refuse<T>(call: Call, reply: HttpReply, body: ApiResponse<T>): ApiResponse<T> {
  const { status } = reply
  if (status === 200) {
    const { code } = body
    const message = serverMessage(body, false)
    if (code === 201 || code === 400) {
      if (!isTrackerCall(call.url)) showToast({ title: message, position: 'bottom', duration: 2000, mask: true })
      return {}
    }
    if (code === 500 || code === 503) {
      const busy = '服务器开小差了,小的正在紧急抢修中！'
      if (troubleToast(call, { title: busy, duration: 2000 })) report('200-500||503', call, code, message)
      return {}
    }
    report('200-*', call, code ?? status, message)
    throw new RequestFailure(200, code, message, reply.body)
  }
  if (status === 400) {
    const message = body.message || body.msg || '请求参数错误'
    report('400', call, status, message)
    throw new RequestFailure(400, body.code, message, reply.body)
  }
  if (troubleToast(call, { title: '服务器开小差了！' })) report('*', call, status, body.msg || '请求失败')
  throw reply
}

function refuseBodyOnGet<T>(reply: HttpReply, body: ApiResponse<T>): ApiResponse<T> {
  if (reply.status !== 200) {
    throw new Error(body.message || body.msg || `请求失败，状态码: ${reply.status}`)
  }
  if (typeof reply.body === 'string') throw new SyntaxError('the reply is no JSON')
  const message = serverMessage(body, true)
  if (body.code !== 400) throw new Error(message)
  showToast({ title: message, duration: 2000 })
  return {}
}

/**
 * The one way to the backend. Resolves with the whole reply, or with an empty record for refusals that the user has
 * already been told; test `succeeded(reply)`. Fails with a `RequestFailure` for other refusals.
 */
export async function request<T = unknown>(options: RequestOptions): Promise<ApiResponse<T>> {
  if (needsFreshToken(options)) await refreshAccessToken()
  return exchange<T>(options)
}
