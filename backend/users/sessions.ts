import { randomBytes } from 'node:crypto'
import type { WebSocket } from '@fastify/websocket'
import type { LoginData, UserInfo } from '../../app/data/users/user'
import { ACCOUNTS } from './accounts'
import { refuse } from '../core/routes'
import { defineTable, type Id, type Store } from '../core/store'

const HOUR = 3_600_000
const MINUTE = 60_000
const ACCESS_LIFETIME = 2 * HOUR
const REFRESH_LIFETIME = 30 * 24 * HOUR

/** The tokens of one sign-in on one phone. A renewal replaces the record by a new one. The id is the access token. */
interface Session {
  id: string
  refreshToken: string
  /** The first access token of this sign-in. It stays the same after renewals, so it identifies the sign-in. */
  signIn: string
  /** The previous refresh token, if the app has exchanged it for the tokens in this record. */
  renews?: string
  /** When the access token was first used, in milliseconds since the epoch. 0 before that. */
  usedAt: number
  userId: number
  expiresAt: number
  refreshableUntil: number
}

/**
 * Maximum number of sessions of one user. Old sessions are removed by number, not by age, because a wrong clock would
 * sign out everybody.
 */
const MAX_SESSIONS = 50
const SESSIONS = defineTable<Session>('sessions', undefined, {
  maxRecords: MAX_SESSIONS,
  limitPer: 'userId',
  upgradeSavedRecord: (session) => ({ ...session, signIn: session.signIn ?? session.id, usedAt: session.usedAt ?? 1 }),
})

/** Finds all tokens in a text, so that they can be masked in logs. */
export const TOKEN_PATTERN = /\b([arsw]t_)[\w-]{28}([\w-]{4})/g
/**
 * Creates a random token. Prefixes: `at` access token, `rt` refresh token, `st` code of a share, `wt` websocket token.
 */
export const createToken = (prefix: 'at' | 'rt' | 'st' | 'wt') => `${prefix}_${randomBytes(24).toString('base64url')}`

/** Code with which a websocket is closed if its token is invalid or the user has signed out. */
export const POLICY_VIOLATION = 1008
/** How often websockets are checked for whether the user is still signed in, in milliseconds. */
const SOCKET_CHECK_MS = 1000

const getExpiryTimes = (now: number) => ({
  expiresAt: now + ACCESS_LIFETIME,
  refreshableUntil: now + REFRESH_LIFETIME,
})

/** Converts a session into the reply that the app expects after a sign-in. */
const toLoginData = ({ userId, id, refreshToken, expiresAt }: Session): LoginData => ({
  userId,
  accessToken: id,
  refreshToken,
  expiresTime: expiresAt,
})

/** Creates, renews and ends the sessions of users. */
export function createSessions(store: Store) {
  const sessions = store.open(SESSIONS)
  const accounts = store.open(ACCOUNTS)

  return {
    /** Signs a user in and returns the tokens. After a renewal, `previousSession` is the one with the old tokens. */
    startSession(userId: number, previousSession?: Session): LoginData {
      const id = createToken('at')
      const session = sessions.add({
        id,
        refreshToken: createToken('rt'),
        signIn: previousSession?.signIn ?? id,
        renews: previousSession?.refreshToken,
        usedAt: 0,
        userId,
        ...getExpiryTimes(Date.now()),
      })
      return toLoginData(session)
    },

    /**
     * Returns new tokens for a refresh token, which then becomes invalid.
     *
     * The reply can be lost, even for hours if the phone is off. So the old refresh token returns the same new tokens
     * until they have been used, and for one more minute, because another browser window may still read the old one.
     */
    renewTokens(refreshToken: string): LoginData {
      const now = Date.now()
      const [renewed] = sessions.where('renews', refreshToken)
      if (renewed && renewed.refreshableUntil > now && (!renewed.usedAt || renewed.usedAt > now - MINUTE))
        return toLoginData(sessions.update(renewed.id, getExpiryTimes(now)))
      const [session] = sessions.where('refreshToken', refreshToken)
      if (!session || session.refreshableUntil < now) refuse(401, '登录已过期，请重新登录')
      sessions.remove(session.id)
      return this.startSession(session.userId, session)
    },

    /** Signs out one phone. */
    endSession(accessToken: string) {
      sessions.remove(accessToken)
    },

    /** Signs out all other phones of the user. */
    endOtherSessions(accessToken: string) {
      const { userId, signIn } = sessions.get(accessToken)!
      for (const session of sessions.where('userId', userId)) if (session.signIn !== signIn) sessions.remove(session.id)
    },

    /** Returns the user of an access token, or undefined if the token is invalid or has expired. */
    findUser(accessToken: string): UserInfo | undefined {
      const session = sessions.get(accessToken)
      if (!session || session.expiresAt <= Date.now()) return undefined
      // The phone has received the new tokens, so the previous refresh token is no longer needed.
      if (!session.usedAt) sessions.update(session.id, { usedAt: Date.now() })
      return accounts.get(session.userId)
    },

    /** Returns the id of the sign-in to which an access token belongs. */
    findSignInId: (accessToken: string) => sessions.get(accessToken)?.signIn,

    /** Closes a websocket when the sign-in with this id has ended, on this phone or from another one. */
    closeSocketAfterSignOut(signIn: string | undefined, socket: WebSocket) {
      const timer = setInterval(() => {
        if (!sessions.where('signIn', signIn).length) socket.close(POLICY_VIOLATION, 'signed out')
      }, SOCKET_CHECK_MS).unref()
      socket.on('close', () => clearInterval(timer))
    },

    /**
     * Makes all access tokens of a user expire. With `shouldRevokeRefreshTokens` the refresh tokens become invalid
     * too. Only for tests.
     */
    expireTokens(userId: Id, shouldRevokeRefreshTokens: boolean) {
      for (const session of sessions.where('userId', userId)) {
        if (shouldRevokeRefreshTokens) sessions.remove(session.id)
        else sessions.update(session.id, { expiresAt: 0 })
      }
    },
  }
}
