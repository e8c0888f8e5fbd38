import { showToast, type ToastOptions } from '../shell/overlays'
import type { HttpReply } from '../shell/http'
import { log } from '../shell/log'
import { pathOf } from '../shell/page-stack'
import { buildApiUrl, getAppVersion } from './environment'
import { RequestFailure, type ApiResponse } from './reply'
import type { RequestOptions } from './request'

/** What the log and the usage events may tell of an address: neither its query nor the code of an invitation. */
const placeOf = (url: string) => pathOf(url).replace(/(\/share\/accept\/).*/, '$1')

/** These are asked every few seconds; on a dead network there would be a toast for each. */
const isDevicePoll = (url: string) => /\/instance\/[^/]+\/(state|properties\/latest)$/.test(url)
const sendsBodyOnGet = (call: RequestOptions) => !!call.forceBody && (call.method ?? 'GET') === 'GET'

type TroubleReporter = (eventName: string, data: Record<string, unknown>) => void
let reportTrouble: TroubleReporter = () => {}
/** The usage tracker, which itself sends through this client, takes the backend's troubles from here. */
export const reportTroubleTo = (reporter: TroubleReporter): void => void (reportTrouble = reporter)

const TROUBLE_PAUSE = 30_000
let lastTroubleToast = -Infinity

/** One toast in half a minute, whatever the trouble. True when it showed. */
function troubleToast(call: RequestOptions, toast: ToastOptions): boolean {
  if (call.isQuiet || Date.now() - lastTroubleToast <= TROUBLE_PAUSE) return false
  lastTroubleToast = Date.now()
  showToast(toast)
  return true
}

function report(name: string, call: RequestOptions, code: unknown, msg: string): void {
  if (call.unnoticed) return
  reportTrouble(`服务器异常-${name}`, {
    source: '请求控制器',
    url: placeOf(buildApiUrl(call.url)),
    code: code ?? '未知错误',
    msg,
    appVersion: getAppVersion(),
    timestamp: Date.now(),
  })
}

export const bodyOf = <T>({ body }: HttpReply) => Object(typeof body === 'object' ? body : null) as ApiResponse<T>

function isSuccess(body: ApiResponse, bodyOnGet: boolean): boolean {
  const { code, status, success, result } = body
  if ([0, 200, 'SUCCESS', 'success'].includes(code!) || status === 200 || success === true) return true
  if (result === undefined || result === null) return false
  if (typeof code === 'string' && code.includes('failed')) return false
  return bodyOnGet || Number(code) !== 10000
}

const serverMessage = (body: ApiResponse, bodyOnGet: boolean): string =>
  (bodyOnGet ? body.message || body.msg : body.msg || body.message) || body.error || '请求失败'

/** Nobody answered: tells the user and fails. */
export function failUnanswered(call: RequestOptions, failure: unknown): never {
  log('warn', 'services/request', call.method ?? 'GET', placeOf(call.url), failure)
  if (sendsBodyOnGet(call)) {
    throw new Error(/timeout/.test(String(failure)) ? '请求超时' : '网络请求失败', { cause: failure })
  }
  if (!isDevicePoll(call.url)) troubleToast(call, { title: '网络开小差了！', duration: 2000 })
  throw failure
}

/** A refusal that is no 401: some are answered here, so that the caller gets an empty record. */
function refuse<T>(call: RequestOptions, reply: HttpReply, body: ApiResponse<T>): ApiResponse<T> {
  const { status } = reply
  if (status === 200) {
    const { code } = body
    const message = serverMessage(body, false)
    if (code === 201 || code === 400) {
      if (!call.isQuiet) showToast({ title: message, duration: 2000, mask: true })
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

/** What became of a call that met no 401. */
export function readReply<T>(call: RequestOptions, reply: HttpReply): ApiResponse<T> {
  const body = bodyOf<T>(reply)
  if (reply.status === 200 && isSuccess(body, sendsBodyOnGet(call))) return body
  log('warn', 'services/request', call.method ?? 'GET', placeOf(call.url), reply.status, body.code)
  return sendsBodyOnGet(call) ? refuseBodyOnGet(reply, body) : refuse(call, reply, body)
}
