import { getCurrentScope, onScopeDispose, watch } from 'vue'
import { isGone, hasSucceeded, type ApiResponse } from '../services/reply'
import { getSessionNumber, onSessionEnd } from '../services/session'
import { TransportFailure } from '../shell/http'
import { reasonOf } from './attempt'

/** What came of a question: the answer, or why there is none, in words for the user. */
export type Outcome<Answer> =
  | { answer: Answer; trouble: ''; isGone: false; isRefused: false }
  | { answer?: undefined; trouble: string; isGone: boolean; isRefused: boolean }

/** The data of a reply that counts as a success; anything else is thrown. */
export function dataOf<Data>(reply: ApiResponse<Data>): Data {
  if (!hasSucceeded(reply)) throw reply
  // Its `msg` says that all went well.
  if (reply.data === undefined || reply.data === null) throw new Error()
  return reply.data
}

interface Needs {
  /** What decides what is asked for. */
  choice?: () => unknown
  /** The choice is no longer the one that was last asked for. */
  startOver: () => void
  /** The user has signed out. */
  forget: () => void
  /** For a failure that does not explain itself. */
  failed?: string
}

/**
 * Asks the backend about one place of the screen again and again. Only the answer to the newest question counts, and
 * only for the user who asked; with the session, and with the page, the questions end.
 */
export function createQuestions({ choice, startOver, forget, failed = '加载失败' }: Needs) {
  let newest = 0
  const chosen = () => JSON.stringify([choice?.()])
  let askedFor: string | undefined
  /** Answers that are still under way are ignored. */
  const drop = () => void newest++

  if (getCurrentScope()) {
    onScopeDispose(drop)
    onScopeDispose(
      onSessionEnd(() => {
        drop()
        forget()
      }),
    )
  }

  watch(chosen, (now) => void (askedFor !== undefined && askedFor !== now && startOver()))

  /** Never rejects. Null when a newer question has been asked meanwhile, and this answer no longer counts. */
  async function ask<Answer>(call: () => Promise<Answer>): Promise<Outcome<Answer> | null> {
    const mine = ++newest
    askedFor = chosen()
    const session = getSessionNumber()
    const outcome = await call().then(
      (answer): Outcome<Answer> => ({ answer, trouble: '', isGone: false, isRefused: false }),
      (failure): Outcome<Answer> => ({
        trouble: reasonOf(failure, failed),
        isGone: isGone(failure),
        isRefused: !(failure instanceof TransportFailure),
      }),
    )
    const isWanted = mine === newest && session === getSessionNumber() && askedFor === chosen()
    return isWanted ? outcome : null
  }

  return { ask, drop }
}
