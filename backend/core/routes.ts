import type { EventEmitter } from 'node:events'
import type { FastifyInstance } from 'fastify'
import type { ApiResponse, PageResult } from '../../app/services/reply'
import type { Id, Store } from './store'

/** What each route module receives, to add its routes, to store records and to exchange events with other modules. */
export interface Backend {
  /**
   * Adds routes below `/api`. They need a signed-in user, who is then in `request.user`, unless the route is marked
   * with `publicRoute`.
   */
  api: FastifyInstance
  /** Adds routes outside `/api`, such as the pages of the app. */
  site: FastifyInstance
  store: Store
  bus: EventEmitter<Events>
  dataDir: string
}

/** How a companion answers the next message. Tests use it to simulate a slow or bad connection. */
export interface AnswerPlan {
  /** Milliseconds before the answer starts. */
  delay?: number
  /** True to send only the complete message, not its text word by word first. */
  whole?: boolean
  /** True to send the complete message twice. */
  twice?: boolean
  /** True to leave out every second part of the streamed text. */
  gaps?: boolean
  /** True to send no answer to the next message. */
  never?: boolean
  /** Text of the answer. */
  text?: string
}

/** What a test can change in the chats of one user. */
interface ChatControl {
  userId: number
  points?: number
  /** A message that a companion sends by itself, and how many times it is sent. */
  say?: { petId: number; text: string; times?: number }
  next?: AnswerPlan
  /** Text that speech recognition returns for every recording. */
  speech?: string
}

/** Adds the routes for one subject, such as pets or orders. `server.ts` calls every route module once at the start. */
export type RouteModule = (backend: Backend) => void | Promise<void>

/**
 * Writes a property of a device or calls one of its functions, on behalf of a user. `cause` is shown in the log of the
 * device.
 */
interface DeviceCommand {
  userId: number
  deviceId: string
  cause: string
  propertyId?: string
  value?: unknown
  functionId?: string
  inputs?: Record<string, unknown>
}

/** How the backend creates pictures for a test, until the test sends another plan. */
export interface PicturePlan {
  /** Milliseconds until a cartoon is finished. */
  time?: number
  /** Error message with which every cartoon fails. */
  failure?: string
  /** True to format the reply of the sticker agent as in an earlier version. */
  oldForm?: boolean
}

/**
 * Events that route modules send to each other. Listeners run synchronously. If one calls `refuse`, the error is thrown
 * where the event was emitted.
 */
export interface Events {
  /** All records were reset to the sample content. Listeners clear what they keep in memory. */
  reset: []
  /**
   * A user is deleting their account. Right after this event, all records that contain the user's id as `owner`,
   * `userId` or `by` are removed.
   */
  'account-deleted': [userId: number]
  /** The name, the picture or other details of a pet or plant have changed. */
  'pet-changed': [id: number]
  /** A pet or plant was deleted. Listeners remove the records that belong to it. */
  'pet-removed': [id: number]
  /** A scene, which does tasks automatically, operates a device. Requests from users don't need this event. */
  'operate-device': [order: DeviceCommand]
  /** A test sets the current time for scenes, in milliseconds since the epoch. */
  'control-clock': [at: number]
  /** A test changes how pictures are created. */
  'control-pictures': [plan: PicturePlan]
  /** A test changes the state or the properties of a device, or lets it report an event. */
  'control-device': [change: { id: string; online?: boolean; properties?: Record<string, unknown>; event?: unknown }]
  /** A test changes how the companions of a user answer. */
  'control-chat': [change: ChatControl]
}

/** Marks a route that needs no signed-in user: `api.get(path, publicRoute, handler)`. */
export const publicRoute = { config: { open: true } }

/** Creates the body of a successful reply. */
export const ok = <T>(data?: T): ApiResponse<T> => ({ code: 0, msg: '', data })

/**
 * An error that the app receives as a reply with this `code` and message. Changes that the request has made before it
 * are kept, unlike after other errors.
 */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/**
 * `code` for requests that are not allowed or contain a mistake of the user. The page that sent the request shows the
 * message.
 */
export const NOT_POSSIBLE = 1004003005
export { GONE, USED_UP } from '../../app/services/endpoints/general'

/**
 * Ends the request by throwing an error. The app receives HTTP 200 with this `code` and message.
 *
 * Some codes have a special meaning for the app. It shows a toast for 201 and 400, reports a busy server for 500 and
 * 503, and renews the access token after 401. Other codes are handled by the page that sent the request.
 */
export function refuse(code: number, msg: string): never {
  throw new Refusal(code, msg)
}

/** Converts the placeholders of an endpoint for the router: `/pet/{id}` becomes `/pet/:id`. */
export const toRoutePath = (endpoint: string) => endpoint.replace(/\{(\w+)\}/g, ':$1')

/** Error message for users who have entered too much text. */
export const TOO_LONG_MESSAGE = '内容过长，请删减后再试'
const MAX_TEXT_LENGTH = 5000
const MAX_RECORDS_LENGTH = 20_000
/** Maximum length of names that other users can see, such as the name of a space. */
export const MAX_NAME_LENGTH = 50
/**
 * Maximum length of the URL of a picture. The limit is low, because some replies repeat a URL many times, such as the
 * picture of a pet for each of its chats.
 */
export const MAX_URL_LENGTH = 500

/** The parameters of a request. Those from the path, the query and the JSON body are merged into one object. */
export class Input {
  constructor(readonly fields: Record<string, unknown>) {}

  has(parameterName: string) {
    return this.fields[parameterName] !== undefined && this.fields[parameterName] !== null
  }

  /** Returns a parameter as trimmed text, or an empty text if it is missing. Refuses objects and long texts. */
  text(parameterName: string, maxLength = MAX_TEXT_LENGTH) {
    const value = this.fields[parameterName] ?? ''
    if (typeof value === 'object') refuse(400, `参数 ${parameterName} 不正确`)
    const text = String(value).trim()
    if (text.length > maxLength) refuse(NOT_POSSIBLE, TOO_LONG_MESSAGE)
    // Keeps only 8 accents on a letter. Hundreds of them would cover the lines above, and a phone needs up to a minute
    // to draw them.
    return text.replace(/(\p{M}{8})\p{M}+/gu, '$1')
  }

  /** Returns a parameter as a number, or undefined if it is missing. Refuses other texts. */
  number(parameterName: string) {
    const text = this.text(parameterName)
    if (text === '') return undefined
    const value = Number(text)
    return Number.isFinite(value) ? value : refuse(400, `参数 ${parameterName} 不正确`)
  }

  /**
   * Returns a parameter as a list of objects. A single object counts as a list. Refuses objects that contain other
   * objects or lists.
   */
  objectList(parameterName: string): Record<string, unknown>[] {
    if (this.has(parameterName) && JSON.stringify(this.fields[parameterName]).length > MAX_RECORDS_LENGTH)
      refuse(NOT_POSSIBLE, TOO_LONG_MESSAGE)
    const isObject = (value: unknown) => value instanceof Object
    return [this.fields[parameterName] ?? []].flat().map((item) => {
      if (!isObject(item) || Object.values(item as object).some(isObject)) refuse(400, `参数 ${parameterName} 不正确`)
      return item as Record<string, unknown>
    })
  }

  /** Returns a parameter as a list of texts. A single text counts as a list. */
  textList(parameterName: string): string[] {
    return [this.fields[parameterName] ?? []]
      .flat()
      .map((item) => new Input({ [parameterName]: item }).text(parameterName))
  }

  /** Whether a record passes a search filter: the parameter is missing or equals the given value of the record. */
  matchesFilter(parameterName: string, recordValue: unknown) {
    const filter = this.text(parameterName)
    return !filter || filter === String(recordValue)
  }
}

/** Returns the part of a list that the request asks for with `pageNo` and `pageSize`. */
export function paginate<T>(list: T[], input: Input): PageResult<T> {
  const size = Math.min(Math.max(input.number('pageSize') ?? 10, 1), 100)
  const start = (Math.max(input.number('pageNo') ?? 1, 1) - 1) * size
  return { list: list.slice(start, start + size), total: list.length }
}

/** Compares two ids as text, because requests contain some ids as numbers and some as text. */
export const isSameId = (a: Id | null | undefined, b: Id | null | undefined) => String(a) === String(b)
