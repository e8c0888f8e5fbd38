import { FILE_MISSING, TransportFailure } from '../shell/http'
import { GONE, USED_UP } from './endpoints/general'

/** The envelope of every reply of the backend. `code` 0 means success. */
export interface ApiResponse<T = unknown> {
  code?: number | string
  msg?: string
  message?: string
  error?: string
  data?: T
  status?: number
  success?: boolean
  result?: unknown
}

/** One page of a list, asked for with `pageNo` (from 1) and `pageSize`. */
export interface PageResult<T> {
  list: T[]
  total: number
}

export interface PageQuery {
  pageNo: number
  pageSize: number
}

/** What `request` fails with when the backend refuses. Its `message` may be shown to the user. */
export class RequestFailure extends Error {
  constructor(
    readonly statusCode: number,
    readonly code: number | string | undefined,
    message: string,
    readonly data: unknown,
  ) {
    super(message)
  }
}

export const isGone = (failure: unknown): boolean => failure instanceof RequestFailure && Number(failure.code) === GONE

/** Enough for today: the backend takes it tomorrow, and its words say so. */
export const isUsedUp = (failure: unknown): boolean =>
  failure instanceof RequestFailure && Number(failure.code) === USED_UP

/** A deletion has also worked where another phone was faster. */
export const orGone = (deletion: Promise<ApiResponse>): Promise<ApiResponse> =>
  deletion.catch((failure) => {
    if (isGone(failure)) return { code: 0 }
    throw failure
  })

/** The only test of success: the client answers some refusals with an empty record. */
export function succeeded<T>(reply: ApiResponse<T> | null | undefined): reply is ApiResponse<T> & { code: 0 } {
  return reply?.code === 0
}

/** The text of a refusal or failure that may be shown, else the page's own text. */
export function messageOf(failure: unknown, fallback: string): string {
  const { message, msg } = (failure ?? {}) as { message?: unknown; msg?: unknown }
  return [message, msg].find((text): text is string => typeof text === 'string' && !!text.trim()) ?? fallback
}

/** What to say of an upload that has failed: the page's own text, unless another try is of no use before tomorrow. */
export const uploadTrouble = (failure: unknown, text: string): string =>
  isUsedUp(failure) ? messageOf(failure, text) : text

/** Nothing is wrong with what was sent: it can go out again by itself once the backend is back. */
export function isPassing(failure: unknown): boolean {
  if (isUsedUp(failure)) return true
  if (failure instanceof TransportFailure) return failure.errMsg !== FILE_MISSING
  const { statusCode, status = statusCode } = Object(failure) as { statusCode?: number; status?: number }
  return status === 0 || Number(status) >= 500
}

/** Nobody said what became of a call that had gone out: it may have been carried out all the same. */
export const isOutcomeUnknown = (failure: unknown): boolean =>
  !messageOf(failure, '') && !(failure instanceof TransportFailure && failure.errMsg.endsWith('network is down'))
