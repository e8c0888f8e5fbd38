import type { EventEmitter } from 'node:events'
import type { FastifyInstance } from 'fastify'
import type { ApiResponse, PageResult } from '../../app/services/reply'
import type { Id, Store } from './store'

/** What an area is given to add its routes and records, and to take part in what other areas do. */
export interface Backend {
  /** Routes below `/api`. Each needs a signed-in user, who is then `request.user`, unless it is marked `open`. */
  api: FastifyInstance
  /** Routes outside `/api`. */
  site: FastifyInstance
  store: Store
  bus: EventEmitter<Events>
  dataDir: string
}

/** How a test wants the next answer to go. */
export interface AnswerPlan {
  /** Milliseconds before it. */
  delay?: number
  /** Without a stream. */
  whole?: boolean
  /** The complete message comes twice. */
  twice?: boolean
  /** Every second fragment gets lost. */
  gaps?: boolean
  /** No answer, until the phone asks once more. */
  never?: boolean
  /** What is to be answered. */
  text?: string
}

interface ChatControl {
  userId: number
  points?: number
  /** A companion writes unasked, once or many times. */
  say?: { petId: number; text: string; times?: number }
  /** How the next answer goes. */
  next?: AnswerPlan
  /** What is understood of every recording. */
  speech?: string
}

export type Area = (backend: Backend) => void | Promise<void>

/** A property to write or a function to call, on behalf of a user; the device's log names the cause. */
interface DeviceOrder {
  userId: number
  deviceId: string
  cause: string
  propertyId?: string
  value?: unknown
  functionId?: string
  inputs?: Record<string, unknown>
}

/** How pictures are drawn until the next plan. */
export interface PicturePlan {
  /** Milliseconds that a cartoon takes. */
  time?: number
  /** Why cartoons fail. */
  failure?: string
  /** The sticker agent answers in the form that it had before. */
  oldForm?: boolean
}

/** What areas tell each other. Listeners run at once, and a refusal thrown by one reaches the caller. */
export interface Events {
  /** The records are back at the sample content: forget what was kept beside them. */
  reset: []
  /** A user leaves for good. Records that name them as `owner` or `userId` go by themselves, right after this. */
  'account-deleted': [userId: number]
  /** A pet or plant has another name or picture, or something else about it is new. */
  'pet-changed': [id: number]
  /** A pet or plant is gone for good: whatever was kept about it goes, too. */
  'pet-removed': [id: number]
  /** Something other than a user's call wants a device to do something. */
  'operate-device': [order: DeviceOrder]
  /** A test sets the clock by which scenes go; milliseconds since the epoch. */
  'control-clock': [at: number]
  /** A test says how the next pictures are drawn. */
  'control-pictures': [plan: PicturePlan]
  /** A test changes a device. */
  'control-device': [change: { id: string; online?: boolean; properties?: Record<string, unknown>; event?: unknown }]
  /** A test changes how a user's companions talk. */
  'control-chat': [change: ChatControl]
}

/** Marks a route that answers without a signed-in user: `api.get(path, open, handler)`. */
export const open = { config: { open: true } }

export const ok = <T>(data?: T): ApiResponse<T> => ({ code: 0, msg: '', data })

export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** For what the user may not do or got wrong; the app shows `msg` where the user is looking. */
export const NOT_POSSIBLE = 1004003005
export { GONE, USED_UP } from '../../app/services/endpoints/general'

/**
 * Ends the call with HTTP 200 and this code. The app answers some codes itself: 201 and 400 with a toast,
 * 500 and 503 with "server busy", 401 with a token refresh. Any other reaches the page that called.
 */
export function refuse(code: number, msg: string): never {
  throw new Refusal(code, msg)
}

/** An endpoint with placeholders in braces, as the server's router writes it. */
export const route = (endpoint: string) => endpoint.replace(/\{(\w+)\}/g, ':$1')

export const TOO_LONG = '内容过长，请删减后再试'
const LONGEST_TEXT = 5000
const LONGEST_RECORDS = 20_000
/** Of whatever has a name that others may read. */
export const LONGEST_NAME = 50
/** Of a picture. Lists repeat it, such as the face of a pet in each of its chats. */
export const LONGEST_ADDRESS = 500

/** What a call was given, wherever it stood: in the path, the query or the JSON body. */
export class Input {
  constructor(readonly all: Record<string, unknown>) {}

  has(name: string) {
    return this.all[name] !== undefined && this.all[name] !== null
  }

  /** Trimmed; empty when not given. */
  text(name: string, longest = LONGEST_TEXT) {
    const value = this.all[name] ?? ''
    if (typeof value === 'object') refuse(400, `参数 ${name} 不正确`)
    const text = String(value).trim()
    if (text.length > longest) refuse(NOT_POSSIBLE, TOO_LONG)
    // A letter with very many accents covers what stands around it, and keeps a phone busy for a minute.
    return text.replace(/(\p{M}{8})\p{M}+/gu, '$1')
  }

  /** Undefined when not given. */
  number(name: string) {
    const text = this.text(name)
    if (text === '') return undefined
    const value = Number(text)
    return Number.isFinite(value) ? value : refuse(400, `参数 ${name} 不正确`)
  }

  /** Records with texts and numbers in them and nothing deeper; a single one may come alone. */
  records(name: string): Record<string, unknown>[] {
    if (this.has(name) && JSON.stringify(this.all[name]).length > LONGEST_RECORDS) refuse(NOT_POSSIBLE, TOO_LONG)
    const isDeep = (value: unknown) => value instanceof Object
    return [this.all[name] ?? []].flat().map((one) => {
      if (!isDeep(one) || Object.values(one as object).some(isDeep)) refuse(400, `参数 ${name} 不正确`)
      return one as Record<string, unknown>
    })
  }

  texts(name: string): string[] {
    return [this.all[name] ?? []].flat().map((one) => new Input({ [name]: one }).text(name))
  }

  /** Whether a search takes a record with this value; a filter that was not given takes every record. */
  takes(name: string, value: unknown) {
    const wanted = this.text(name)
    return !wanted || wanted === String(value)
  }
}

/** The page that the call asks for with `pageNo` and `pageSize`. */
export function pageOf<T>(list: T[], input: Input): PageResult<T> {
  const size = Math.min(Math.max(input.number('pageSize') ?? 10, 1), 100)
  const start = (Math.max(input.number('pageNo') ?? 1, 1) - 1) * size
  return { list: list.slice(start, start + size), total: list.length }
}

export const sameId = (a: Id | null | undefined, b: Id | null | undefined) => String(a) === String(b)
