import { readFile } from './files'
import { isConnected } from './network'

export interface HttpReply {
  status: number
  headers: Record<string, string>
  /** A record or list where the reply was JSON, else its text. */
  body: unknown
}

/**
 * How a call without any answer fails. `errMsg` says why, in the form "request:fail timeout"; it is not fit to show,
 * so `message` stays empty.
 */
export class TransportFailure extends Error {
  constructor(readonly errMsg: string) {
    super()
    this.name = errMsg
  }
}

export interface HttpCall {
  url: string
  method?: string
  headers?: Record<string, string>
  /** JSON text or a form; a GET with a body travels as POST with `X-HTTP-Method-Override`. */
  body?: BodyInit
  /** Milliseconds. */
  timeout?: number
}

const DEFAULT_TIMEOUT = 60_000

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

async function exchange<T>(call: HttpCall, operation: string, read: (response: Response) => Promise<T>): Promise<T> {
  // The app's own files lie on the phone.
  const isPackaged = call.url.startsWith('/static/')
  if (!isPackaged && !isConnected()) throw new TransportFailure(`${operation}:fail network is down`)
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), call.timeout ?? DEFAULT_TIMEOUT)
  const bodyOnGet = call.body !== undefined && (call.method ?? 'GET') === 'GET'
  try {
    const response = await fetch(call.url, {
      method: bodyOnGet ? 'POST' : call.method,
      headers: bodyOnGet ? { ...call.headers, 'X-HTTP-Method-Override': 'GET' } : call.headers,
      body: call.body,
      signal: abort.signal,
      cache: 'no-store',
    })
    return await read(response)
  } catch (error) {
    if (abort.signal.aborted) throw new TransportFailure(`${operation}:fail timeout`)
    throw new TransportFailure(`${operation}:fail ${error instanceof Error ? error.message : ''}`)
  } finally {
    clearTimeout(timer)
  }
}

async function readReply(response: Response): Promise<HttpReply> {
  return {
    status: response.status,
    headers: Object.fromEntries(response.headers),
    body: parse(await response.text()),
  }
}

/** One call; any HTTP status is an answer, only silence is a failure. */
export const send = (call: HttpCall): Promise<HttpReply> => exchange(call, 'request', readReply)

export interface UploadCall extends Omit<HttpCall, 'method' | 'body'> {
  /** A path that `chooseImage`, `chooseVideo` or `saveFile` gave. */
  filePath: string
  name: string
  formData?: Record<string, string>
  /** What becomes of the file before it travels. */
  prepare?: (file: Blob) => Promise<Blob>
}

export const FILE_MISSING = 'uploadFile:fail file not found'

/** Servers cut the connection of a larger upload instead of answering. */
const TOO_LARGE = 50 * 1024 * 1024

/** Sends one local file as a multipart form. */
export async function upload({ filePath, name, formData, prepare, ...call }: UploadCall): Promise<HttpReply> {
  let file: Blob
  try {
    file = await readFile(filePath)
  } catch {
    throw new TransportFailure(FILE_MISSING)
  }
  if (prepare) file = await prepare(file)
  const form = new FormData()
  for (const [key, value] of Object.entries(formData ?? {})) form.append(key, value)
  form.append(name, file, fileName(filePath, file.type))
  return exchange({ ...call, method: 'POST', body: form }, 'uploadFile', readReply).catch(
    (failure: TransportFailure) => {
      const wasCut = file.size > TOO_LARGE && isConnected() && !failure.errMsg.includes('timeout')
      throw wasCut ? new TransportFailure('uploadFile:fail statusCode: null') : failure
    },
  )
}

function fileName(path: string, type: string): string {
  const given = path.split(/[/?#]/).findLast(Boolean) ?? 'file'
  // What was made a JPEG on the way is called one.
  const name = type === 'image/jpeg' ? given.replace(/\.(hei[cf]|avif)$/i, '.jpg') : given
  const ending = type.split('/')[1]?.replace('jpeg', 'jpg').replace('quicktime', 'mov')
  return /\.\w+$/.test(name) || !ending ? name : `${name}.${ending}`
}

/** The reply's content; tells meanwhile how much of it is there, in percent. */
async function receiveFile(response: Response, progress: (percent: number) => void): Promise<Blob> {
  const length = Number(response.headers.get('Content-Length'))
  const parts: BlobPart[] = []
  let received = 0
  const reader = response.body!.getReader()
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    parts.push(part.value)
    received += part.value.length
    if (length) progress(Math.min(100, (received / length) * 100))
  }
  return new Blob(parts, { type: response.headers.get('Content-Type') ?? '' })
}

/** Fetches a file to a temporary place; `saveFile` keeps it for good. */
export const download = (
  call: HttpCall,
  progress: (percent: number) => void = () => {},
): Promise<{ status: number; tempFilePath: string }> =>
  exchange(call, 'downloadFile', async (response) => ({
    status: response.status,
    tempFilePath: response.ok ? URL.createObjectURL(await receiveFile(response, progress)) : '',
  }))
