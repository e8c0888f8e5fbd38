import { randomBytes } from 'node:crypto'
import type { WebSocket } from '@fastify/websocket'
import type { LoginData, UserInfo } from '../../app/data/users/user'
import { ACCOUNTS } from './accounts'
import { refuse } from '../core/area'
import { defineTable, type Id, type Store } from '../core/store'

const HOUR = 3_600_000
const MINUTE = 60_000
const ACCESS_LIFETIME = 2 * HOUR
const REFRESH_LIFETIME = 30 * 24 * HOUR

/** One sign-in on one phone. Its id is the access token. */
interface Session {
  id: string
  refreshToken: string
  /** The first access token of this sign-in: new ones follow, and this stays. */
  signIn: string
  /** The refresh token that it was given for. */
  renews?: string
  /** When its access token first served; 0 until then. */
  usedAt: number
  userId: number
  expiresAt: number
  refreshableUntil: number
}

/** Nobody has so many phones. The oldest go by their number, not by age: a wrong clock would sign everybody out. */
const MOST = 50
const SESSIONS = defineTable<Session>('sessions', undefined, {
  keep: MOST,
  keepBy: 'userId',
  upgrade: (session) => ({ ...session, signIn: session.signIn ?? session.id, usedAt: session.usedAt ?? 1 }),
})

/** Tokens have a form of their own, so that the request log can find and mask them anywhere. */
export const TOKEN = /\b([arsw]t_)[\w-]{28}([\w-]{4})/g
/** For access, refresh, the share of a space or a websocket. */
export const newToken = (kind: 'at' | 'rt' | 'st' | 'wt') => `${kind}_${randomBytes(24).toString('base64url')}`

/** Close code of a websocket whose token signs nobody in, or does so no longer. */
export const POLICY_VIOLATION = 1008
/** How long a websocket may outlive its sign-in, in ms. */
const AFTERLIFE = 1000

const lifetimeFrom = (now: number) => ({
  expiresAt: now + ACCESS_LIFETIME,
  refreshableUntil: now + REFRESH_LIFETIME,
})

const answer = ({ userId, id, refreshToken, expiresAt }: Session): LoginData => ({
  userId,
  accessToken: id,
  refreshToken,
  expiresTime: expiresAt,
})

export function sessionsOf(store: Store) {
  const sessions = store.open(SESSIONS)
  const accounts = store.open(ACCOUNTS)

  return {
    start(userId: number, before?: Session): LoginData {
      const id = newToken('at')
      const session = sessions.add({
        id,
        refreshToken: newToken('rt'),
        signIn: before?.signIn ?? id,
        renews: before?.refreshToken,
        usedAt: 0,
        userId,
        ...lifetimeFrom(Date.now()),
      })
      return answer(session)
    },

    /**
     * A refresh token serves once: the old pair ends here. The answer may be lost on the way, for hours if the phone is
     * put away: until the new pair has served, the old token gives it again. The minute after that is for another window
     * that still reads the old one.
     */
    refresh(refreshToken: string): LoginData {
      const now = Date.now()
      const [renewed] = sessions.where('renews', refreshToken)
      if (renewed && renewed.refreshableUntil > now && (!renewed.usedAt || renewed.usedAt > now - MINUTE))
        return answer(sessions.update(renewed.id, lifetimeFrom(now)))
      const [session] = sessions.where('refreshToken', refreshToken)
      if (!session || session.refreshableUntil < now) refuse(401, '登录已过期，请重新登录')
      sessions.remove(session.id)
      return this.start(session.userId, session)
    },

    end(accessToken: string) {
      sessions.remove(accessToken)
    },

    /** Ends what a user's other phones have. */
    endOthers(accessToken: string) {
      const { userId, signIn } = sessions.get(accessToken)!
      for (const other of sessions.where('userId', userId)) if (other.signIn !== signIn) sessions.remove(other.id)
    },

    /** The user whom an access token signs in, if it is still good. */
    userOf(accessToken: string): UserInfo | undefined {
      const session = sessions.get(accessToken)
      if (!session || session.expiresAt <= Date.now()) return undefined
      // Its answer has arrived: the refresh token before it has served.
      if (!session.usedAt) sessions.update(session.id, { usedAt: Date.now() })
      return accounts.get(session.userId)
    },

    /** Names the sign-in that an access token belongs to. */
    signInOf: (accessToken: string) => sessions.get(accessToken)?.signIn,

    /** Closes a websocket when the sign-in that opened it has ended, here or on another phone. */
    closeAfter(signIn: string | undefined, socket: WebSocket) {
      const timer = setInterval(() => {
        if (!sessions.where('signIn', signIn).length) socket.close(POLICY_VIOLATION, 'signed out')
      }, AFTERLIFE).unref()
      socket.on('close', () => clearInterval(timer))
    },

    /** All sessions of a user: their access ends at once, with `revoke` the refresh too. */
    cut(userId: Id, revoke: boolean) {
      for (const session of sessions.where('userId', userId)) {
        if (revoke) sessions.remove(session.id)
        else sessions.update(session.id, { expiresAt: 0 })
      }
    },
  }
}
