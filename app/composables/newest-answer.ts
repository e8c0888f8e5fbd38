import { getCurrentScope, onScopeDispose } from 'vue'
import { messageOf, succeeded, type ApiResponse } from '../services/reply'
import { currentSession, onSessionEnd } from '../services/session'
import { isConnected } from '../shell/network'

/** What came of a question: the answer, or why there is none, in words for the user. */
export type Outcome<Answer> = { answer: Answer; trouble: '' } | { answer?: undefined; trouble: string }

const OFFLINE = '您的网络故障了，请检查网络再试'

/** The data of a reply that counts as a success; anything else is thrown. */
export function dataOf<Data>(reply: ApiResponse<Data>): Data {
  if (!succeeded(reply) || reply.data === undefined || reply.data === null) throw reply
  return reply.data
}

/**
 * Asks the backend about one and the same thing again and again. Only the answer to the newest question counts, and
 * only for the user who asked; with the session, and with the page, the questions end.
 */
export function createQuestions(forget: () => void, failed = '加载失败') {
  let newest = 0
  /** Whatever is still under way changes nothing any more. */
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

  /** Never rejects. Null: overtaken, so nothing is to be done. */
  async function ask<Answer>(call: () => Promise<Answer>): Promise<Outcome<Answer> | null> {
    const mine = ++newest
    const session = currentSession()
    const outcome = await call().then(
      (answer): Outcome<Answer> => ({ answer, trouble: '' }),
      (failure): Outcome<Answer> => ({ trouble: isConnected() ? messageOf(failure, failed) : OFFLINE }),
    )
    return mine === newest && session === currentSession() ? outcome : null
  }

  return { ask, drop }
}
