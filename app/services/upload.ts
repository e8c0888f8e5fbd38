import { TransportFailure, upload } from '../shell/http'
import { API_ENDPOINTS, fillPath } from './endpoints'
import { buildApiUrl } from './environment'
import type { ApiResponse } from './reply'
import { checkAndRefreshToken, getRequestHeaders } from './request'
import { currentSession } from './session'

export interface UploadOptions {
  filePath: string
  /** Another path than the plain upload. */
  url?: string
  /** Folder on the server. */
  directory?: string
  /** Name of the form's part that carries the file. */
  name?: string
  formData?: Record<string, string>
  /** Milliseconds. */
  timeout?: number
}

const SERVER_SLOW = [502, 503, 504]

function read<T>(text: string): ApiResponse<T> {
  if (text.trimStart().startsWith('<')) throw new Error('服务返回异常内容，请稍后重试')
  try {
    return JSON.parse(text) as ApiResponse<T>
  } catch {
    throw new Error('上传响应解析失败，请稍后重试')
  }
}

/**
 * Sends one file and answers what the backend says of it: as a rule its address. Failures carry a text to show; that of
 * a dead network is empty, for the page's own.
 */
export async function uploadFile<T = string>(options: UploadOptions): Promise<T> {
  const { filePath, directory, name = 'file', timeout = 180_000 } = options
  const session = currentSession()
  await checkAndRefreshToken()
  const { 'Content-Type': _, ...headers } = getRequestHeaders()
  const path = options.url ?? API_ENDPOINTS.FILE.UPLOAD
  const reply = await upload({
    url: buildApiUrl(fillPath(path, { directory })),
    filePath,
    name,
    formData: { ...(directory && { directory }), ...options.formData },
    headers,
    timeout,
  }).catch((failure: unknown) => {
    const wasCut = failure instanceof TransportFailure && failure.errMsg === 'uploadFile:fail statusCode: null'
    throw wasCut ? new Error('上传失败，建议不超过50MB') : failure
  })
  // The file would end up in a record of whoever has signed in since.
  if (session !== currentSession()) throw new Error('登录已过期，请重新登录')
  if (SERVER_SLOW.includes(reply.status)) throw new Error('服务响应超时，请稍后重试')
  if (reply.status !== 200) throw new Error(`上传失败（HTTP ${reply.status}）`)
  const body = read<T>(reply.body)
  if (body.code !== 0) throw new Error(body.msg || body.message || '上传失败')
  return body.data as T
}
