import { FILE_MISSING, TransportFailure } from '../shell/http'
import { GONE, USED_UP } from './endpoints/general'

/** Body of every backend reply. `code` 0 means success. */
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

/** One page of a list. Page numbers start at 1. */
export interface PageResult<T> {
  list: T[]
  total: number
}

export interface PageQuery {
  pageNo: number
  pageSize: number
}

/** Thrown by `request` when the backend returns an error. Its `message` can be shown to the user. */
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

export const isGoneError = (failure: unknown): boolean =>
  failure instanceof RequestFailure && Number(failure.code) === GONE

/** Whether a daily limit was reached. The error message says that the user can try again tomorrow. */
export const isDailyLimitReached = (failure: unknown): boolean =>
  failure instanceof RequestFailure && Number(failure.code) === USED_UP

/** Treats a deletion as successful if the record no longer exists, for example because another phone has deleted it. */
export const treatGoneAsDeleted = (deletion: Promise<ApiResponse>): Promise<ApiResponse> =>
  deletion.catch((failure) => {
    if (isGoneError(failure)) return { code: 0 }
    throw failure
  })

/** Whether a request was successful. Always check this, because `request` returns an empty reply for some errors. */
export function hasSucceeded<T>(reply: ApiResponse<T> | null | undefined): reply is ApiResponse<T> & { code: 0 } {
  return reply?.code === 0
}

/** Returns the message of an error to show to the user, or `fallback` if it has none. */
export function getErrorMessage(failure: unknown, fallback: string): string {
  const { message, msg } = (failure ?? {}) as { message?: unknown; msg?: unknown }
  return [message, msg].find((text): text is string => typeof text === 'string' && !!text.trim()) ?? fallback
}

/** Returns the message for a failed upload: `text`, or the backend's message if the daily limit was reached. */
export const getUploadErrorMessage = (failure: unknown, text: string): string =>
  isDailyLimitReached(failure) ? getErrorMessage(failure, text) : text

/** Whether the same request may succeed later, so that the app can retry it without asking the user. */
export function isTemporaryError(failure: unknown): boolean {
  if (isDailyLimitReached(failure)) return true
  if (failure instanceof TransportFailure) return failure.errMsg !== FILE_MISSING
  const { statusCode, status = statusCode } = Object(failure) as { statusCode?: number; status?: number }
  return status === 0 || Number(status) >= 500
}

/** Whether a request was sent but got no reply. The backend may have processed it. */
export const isOutcomeUnknown = (failure: unknown): boolean =>
  !getErrorMessage(failure, '') && !(failure instanceof TransportFailure && failure.errMsg.endsWith('network is down'))
