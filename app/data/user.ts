import { API_ENDPOINTS, fillPath } from '../services/endpoints'
import { request } from '../services/request'
import { settings } from '../settings'

/** The signed-in user as the backend tells it. */
export interface UserInfo {
  id: number
  identityId?: string
  nickname: string
  avatar: string
  mobile: string
  sex?: number
  signature?: string
  point?: number
  experience?: number
  level?: unknown
  postCount?: number
  fansCount?: number
  followingCount?: number
}

/** The answer to a sign-in or a token refresh. */
export interface LoginData {
  userId?: number | string
  accessToken?: string
  /** Some answers name the access token so. */
  token?: string
  refreshToken?: string
  /** Milliseconds since the epoch, or a date text. */
  expiresTime?: number | string
  openid?: string
  userInfo?: UserInfo
}

/** The signed-in user's own record. */
export const getUser = () => request<UserInfo>({ url: API_ENDPOINTS.AUTH.USER_INFO })

/** What to call a user. The stored record has one of two forms, and each may leave some of these out. */
export const displayName = (user: { nickname?: string; name?: string; username?: string } | null): string =>
  user?.nickname || user?.name || user?.username || ''

/** The link in a user's friend card; the scanner reads `uid` back from it. */
export const buildAddFriendLink = (userId: number | string): string =>
  settings.friendCardHost + fillPath('/pagesF/message/add-friend', { uid: userId })
