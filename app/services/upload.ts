import { markFileSent } from '../shell/files'
import { TransportFailure, sendFile, type HttpReply } from '../shell/http'
import { compressPicture } from '../shell/media'
import { FILE } from './endpoints/general'
import { fillPath } from './fill-path'
import { buildApiUrl } from './environment'
import { getBody } from './read-reply'
import { RequestFailure, type ApiResponse } from './reply'
import { getRequestHeaders, sendWithTokenRenewal } from './request'

export interface UploadOptions {
  filePath: string
  /** Endpoint, if not the general one for uploads. */
  url?: string
  /** Folder on the server. */
  directory?: string
  /** Name of the form field with the file. */
  name?: string
  formData?: Record<string, string>
  /** Milliseconds. */
  timeout?: number
}

const TIMEOUT_STATUSES = [502, 503, 504]

function readUploadReply<T>(reply: HttpReply): ApiResponse<T> {
  const { body } = reply
  if (typeof body !== 'string') return getBody<T>(reply)
  throw new Error(body.trimStart().startsWith('<') ? '服务返回异常内容，请稍后重试' : '上传响应解析失败，请稍后重试')
}

/**
 * Uploads one file and returns the `data` of the reply, usually the file's URL. Large pictures are reduced first.
 * Errors have a message for the user, except network errors: for these the page must provide the text.
 */
export async function uploadFile<T = string>(options: UploadOptions): Promise<T> {
  const { filePath, directory, name = 'file', timeout = 180_000 } = options
  const path = options.url ?? FILE.UPLOAD
  const uploadWithCurrentToken = () => {
    const { 'Content-Type': _, ...headers } = getRequestHeaders()
    return sendFile({
      url: buildApiUrl(fillPath(path, { directory })),
      filePath,
      name,
      formData: { ...(directory && { directory }), ...options.formData },
      headers,
      timeout,
      prepare: compressPicture,
    })
  }
  const reply = await sendWithTokenRenewal(uploadWithCurrentToken).catch((failure: unknown) => {
    const wasCut = failure instanceof TransportFailure && failure.errMsg === 'uploadFile:fail statusCode: null'
    throw wasCut ? new Error('上传失败，建议不超过50MB') : failure
  })
  if (reply.status !== 200) {
    const isSlow = TIMEOUT_STATUSES.includes(reply.status)
    const message = isSlow ? '服务响应超时，请稍后重试' : `上传失败（HTTP ${reply.status}）`
    throw new RequestFailure(reply.status, undefined, message, reply.body)
  }
  const body = readUploadReply<T>(reply)
  if (body.code !== 0)
    throw new RequestFailure(reply.status, body.code, body.msg || body.message || '上传失败', reply.body)
  markFileSent(filePath)
  return body.data as T
}
