import { showToast, type ToastOptions } from '../shell/overlays'
import type { HttpReply } from '../shell/http'
import { log } from '../shell/log'
import { removeQuery } from '../shell/page-stack'
import { buildApiUrl, getAppVersion } from './environment'
import { RequestFailure, type ApiResponse } from './reply'
import type { RequestOptions } from './request'

/** Removes the query and the code of an invitation from a URL, so that it can be logged. */
const removePrivateData = (url: string) => removeQuery(url).replace(/(\/share\/accept\/).*/, '$1')

/**
 * Whether a URL is requested every few seconds, to show the current values of a device. Such requests show no toast
 * when the phone is offline.
 */
const isDevicePollingUrl = (url: string) => /\/instance\/[^/]+\/(state|properties\/latest)$/.test(url)
const isGetRequestWithBody = (options: RequestOptions) => !!options.forceBody && (options.method ?? 'GET') === 'GET'

type ErrorReporter = (eventName: string, data: Record<string, unknown>) => void
let reportError: ErrorReporter = () => {}
/**
 * Sets the function that sends server errors to the usage tracker. The tracker can't be imported here, because it
 * imports the request client.
 */
export const setErrorReporter = (reporter: ErrorReporter): void => void (reportError = reporter)

const ERROR_TOAST_INTERVAL = 30_000
let lastErrorToast = -Infinity

/** Shows an error toast, unless another one was shown in the last 30 seconds. Returns whether it was shown. */
function showErrorToast(options: RequestOptions, toast: ToastOptions): boolean {
  if (options.isQuiet || Date.now() - lastErrorToast <= ERROR_TOAST_INTERVAL) return false
  lastErrorToast = Date.now()
  showToast(toast)
  return true
}

function reportServerError(name: string, options: RequestOptions, code: unknown, msg: string): void {
  if (options.isBackground) return
  reportError(`服务器异常-${name}`, {
    source: '请求控制器',
    url: removePrivateData(buildApiUrl(options.url)),
    code: code ?? '未知错误',
    msg,
    appVersion: getAppVersion(),
    timestamp: Date.now(),
  })
}

export const getBody = <T>({ body }: HttpReply) => Object(typeof body === 'object' ? body : null) as ApiResponse<T>

function isSuccessfulReply(options: RequestOptions, body: ApiResponse): boolean {
  const { code, status, success, result } = body
  if ([0, 200, 'SUCCESS', 'success'].includes(code!) || status === 200 || success === true) return true
  if (result === undefined || result === null) return false
  if (typeof code === 'string' && code.includes('failed')) return false
  return isGetRequestWithBody(options) || Number(code) !== 10000
}

/** Handles a request that got no reply: shows a toast and throws. */
export function throwNetworkError(options: RequestOptions, failure: unknown): never {
  log('warn', 'services/request', options.method ?? 'GET', removePrivateData(options.url), failure)
  if (isGetRequestWithBody(options)) {
    throw new Error(/timeout/.test(String(failure)) ? '请求超时' : '网络请求失败', { cause: failure })
  }
  if (!isDevicePollingUrl(options.url)) showErrorToast(options, { title: '网络开小差了！', duration: 2000 })
  throw failure
}

/**
 * Handles an error reply other than 401. Some errors are shown in a toast here, and the caller gets an empty reply. All
 * others are thrown.
 */
function handleErrorReply<T>(options: RequestOptions, reply: HttpReply, body: ApiResponse<T>): ApiResponse<T> {
  const { status } = reply
  if (status === 200) {
    const { code } = body
    const message = body.msg || body.message || body.error || '请求失败'
    if (code === 201 || code === 400) {
      if (!options.isQuiet) showToast({ title: message, duration: 2000, mask: true })
      return {}
    }
    if (code === 500 || code === 503) {
      const busy = '服务器开小差了,小的正在紧急抢修中！'
      if (showErrorToast(options, { title: busy, duration: 2000 }))
        reportServerError('200-500||503', options, code, message)
      return {}
    }
    reportServerError('200-*', options, code ?? status, message)
    throw new RequestFailure(200, code, message, reply.body)
  }
  if (status === 400) {
    const message = body.message || body.msg || '请求参数错误'
    reportServerError('400', options, status, message)
    throw new RequestFailure(400, body.code, message, reply.body)
  }
  if (showErrorToast(options, { title: '服务器开小差了！' }))
    reportServerError('*', options, status, body.msg || '请求失败')
  throw reply
}

function handleErrorReplyToGetWithBody<T>(reply: HttpReply, body: ApiResponse<T>): ApiResponse<T> {
  if (reply.status !== 200) {
    throw new Error(body.message || body.msg || `请求失败，状态码: ${reply.status}`)
  }
  if (typeof reply.body === 'string') throw new SyntaxError('the reply is no JSON')
  const message = body.message || body.msg || body.error || '请求失败'
  if (body.code !== 400) throw new Error(message)
  showToast({ title: message, duration: 2000 })
  return {}
}

/** Returns the body of a successful reply, or handles the error. A 401 must be handled before. */
export function readReply<T>(options: RequestOptions, reply: HttpReply): ApiResponse<T> {
  const body = getBody<T>(reply)
  if (reply.status === 200 && isSuccessfulReply(options, body)) return body
  log('warn', 'services/request', options.method ?? 'GET', removePrivateData(options.url), reply.status, body.code)
  return isGetRequestWithBody(options)
    ? handleErrorReplyToGetWithBody(reply, body)
    : handleErrorReply(options, reply, body)
}
