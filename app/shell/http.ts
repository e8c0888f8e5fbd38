import { readFile } from './files'
import { isConnected } from './network'

export interface HttpReply {
  status: number
  headers: Record<string, string>
  /** The parsed value of a JSON reply, or the text of any other reply. */
  body: unknown
}

/**
 * The error of a request that got no reply. `errMsg` has the reason, such as "request:fail timeout". Users must not see
 * it, so `message` is empty.
 */
export class TransportFailure extends Error {
  constructor(readonly errMsg: string) {
    super()
    this.name = errMsg
  }
}

export interface HttpRequest {
  url: string
  method?: string
  headers?: Record<string, string>
  /** JSON text or a form. A GET with a body is sent as a POST with the header `X-HTTP-Method-Override`. */
  body?: BodyInit
  /** Milliseconds. */
  timeout?: number
}

const DEFAULT_TIMEOUT = 60_000

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Sends a request and reads its reply with `read`. `operation` is the first part of the error message. */
async function fetchWithTimeout<T>(
  httpRequest: HttpRequest,
  operation: string,
  readReply: (response: Response) => Promise<T>,
): Promise<T> {
  // The app's own files are on the phone, so they need no network.
  const isAppFile = httpRequest.url.startsWith('/static/')
  if (!isAppFile && !isConnected()) throw new TransportFailure(`${operation}:fail network is down`)
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), httpRequest.timeout ?? DEFAULT_TIMEOUT)
  const isGetWithBody = httpRequest.body !== undefined && (httpRequest.method ?? 'GET') === 'GET'
  try {
    const response = await fetch(httpRequest.url, {
      method: isGetWithBody ? 'POST' : httpRequest.method,
      headers: isGetWithBody ? { ...httpRequest.headers, 'X-HTTP-Method-Override': 'GET' } : httpRequest.headers,
      body: httpRequest.body,
      signal: abort.signal,
      cache: 'no-store',
    })
    return await readReply(response)
  } catch (error) {
    if (abort.signal.aborted) throw new TransportFailure(`${operation}:fail timeout`)
    throw new TransportFailure(`${operation}:fail ${error instanceof Error ? error.message : ''}`)
  } finally {
    clearTimeout(timer)
  }
}

async function toHttpReply(response: Response): Promise<HttpReply> {
  return {
    status: response.status,
    headers: Object.fromEntries(response.headers),
    body: parseJson(await response.text()),
  }
}

/** Sends an HTTP request. Resolves for any HTTP status, and rejects only if there is no reply. */
export const sendHttpRequest = (httpRequest: HttpRequest): Promise<HttpReply> =>
  fetchWithTimeout(httpRequest, 'request', toHttpReply)

export interface UploadRequest extends Omit<HttpRequest, 'method' | 'body'> {
  /** A path from `chooseImage`, `chooseVideo` or `saveFile`. */
  filePath: string
  /** Name of the form field with the file. */
  name: string
  formData?: Record<string, string>
  /** Converts the file before it is sent, for example to compress it. */
  prepare?: (file: Blob) => Promise<Blob>
}

export const FILE_MISSING = 'uploadFile:fail file not found'

/** Servers close the connection during a larger upload instead of sending a reply. */
const MAX_UPLOAD_BYTES = 50 * 1024 * 1024

/** Sends one local file as a multipart form. */
export async function sendFile({ filePath, name, formData, prepare, ...call }: UploadRequest): Promise<HttpReply> {
  let file: Blob
  try {
    file = await readFile(filePath)
  } catch {
    throw new TransportFailure(FILE_MISSING)
  }
  if (prepare) file = await prepare(file)
  const form = new FormData()
  for (const [key, value] of Object.entries(formData ?? {})) form.append(key, value)
  form.append(name, file, getUploadName(filePath, file.type))
  return fetchWithTimeout({ ...call, method: 'POST', body: form }, 'uploadFile', toHttpReply).catch(
    (error: TransportFailure) => {
      const wasCut = file.size > MAX_UPLOAD_BYTES && isConnected() && !error.errMsg.includes('timeout')
      throw wasCut ? new TransportFailure('uploadFile:fail statusCode: null') : error
    },
  )
}

/** Returns the file name for an upload, with an extension that fits the type of the file. */
function getUploadName(path: string, type: string): string {
  const originalName = path.split(/[/?#]/).findLast(Boolean) ?? 'file'
  // Pictures in other formats may have been converted to JPEG.
  const name = type === 'image/jpeg' ? originalName.replace(/\.(hei[cf]|avif)$/i, '.jpg') : originalName
  const extension = type.split('/')[1]?.replace('jpeg', 'jpg').replace('quicktime', 'mov')
  return /\.\w+$/.test(name) || !extension ? name : `${name}.${extension}`
}

/** Reads the body of a reply and calls `onProgress` with the received percentage. */
async function readFileBody(response: Response, onProgress: (percent: number) => void): Promise<Blob> {
  const length = Number(response.headers.get('Content-Length'))
  const parts: BlobPart[] = []
  let received = 0
  const reader = response.body!.getReader()
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    parts.push(part.value)
    received += part.value.length
    if (length) onProgress(Math.min(100, (received / length) * 100))
  }
  return new Blob(parts, { type: response.headers.get('Content-Type') ?? '' })
}

/** Downloads a file and returns its temporary path. `saveFile` can save it. */
export const downloadFile = (
  httpRequest: HttpRequest,
  onProgress: (percent: number) => void = () => {},
): Promise<{ status: number; tempFilePath: string }> =>
  fetchWithTimeout(httpRequest, 'downloadFile', async (response) => ({
    status: response.status,
    tempFilePath: response.ok ? URL.createObjectURL(await readFileBody(response, onProgress)) : '',
  }))
