import { globalDataStore, type Counters } from '../../services/counters'
import { AUTH } from '../../services/endpoints/users'
import { fillPath } from '../../services/fill-path'
import { $staticUrl } from '../../services/environment'
import { isOutcomeUnknown, hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { getUserInfo } from '../../services/session'
import { SEX } from '../general/codes'
import { settings } from '../../settings'

interface UserLevel {
  id: number | null
  name: string
  level: number
  icon: string
}

/** The signed-in user as the backend tells it. */
export interface UserInfo {
  id: number
  identityId?: string | null
  nickname: string
  avatar: string
  mobile: string
  sex?: number
  signature?: string
  point?: number
  experience?: number
  level?: Partial<UserLevel> | null
  brokerageEnabled?: boolean
  postCount?: number
  fansCount?: number
  followingCount?: number
  /** Likes and favourites of all that the user has written. */
  likesCount?: number
}

/** The signed-in user as the phone keeps it: what the backend tells, and what pages show of it. */
export interface StoredUser extends Omit<UserInfo, keyof Counters>, Counters {
  /** The name to show. */
  name: string
  username: string
  telephone: string
  gender: string
  /** The signature, or that there is none. */
  desc: string
  level: UserLevel
  userType: string
  userTypeId: number | string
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

export const GENDERS: Record<number, string> = { [SEX.MALE]: '男', [SEX.FEMALE]: '女' }

/** Part of the record, though nobody fills them in yet. */
const PLACEHOLDERS = {
  email: '',
  realName: '',
  birthday: '',
  idNumber: '',
  company: '',
  status: '',
  loggedIn: false,
  createTime: 0,
}

/** What pages show of a record, kept beside what it is made of. */
export const describeUser = ({ nickname, sex = 0, signature }: ProfileChange) => ({
  name: nickname ?? '',
  username: nickname ?? '',
  gender: GENDERS[sex] ?? '未知',
  desc: signature || '暂无个性签名',
})

/** The record to keep. What the backend leaves out stays as it was held before, if that was the same user. */
export function toStoredUser(
  told: Partial<UserInfo>,
  held: Partial<StoredUser> | null,
  counters: Counters,
): StoredUser {
  const before = held && String(held.id) === String(told.id ?? held.id) ? held : {}
  const { nickname, mobile = '', signature = '', sex = 0 } = told
  const { id = null, name, level, icon } = told.level ?? {}
  const userType = name || '普通用户'
  return {
    ...PLACEHOLDERS,
    ...before,
    ...counters,
    id: told.id ?? before.id!,
    identityId: told.identityId ?? null,
    ...describeUser(told),
    nickname: nickname || '用户',
    name: nickname || displayName(before) || '用户',
    avatar: $staticUrl(told.avatar || before.avatar),
    mobile,
    telephone: mobile,
    sex,
    signature,
    point: told.point || 0,
    experience: told.experience || 0,
    level: { id, name: userType, level: level || 0, icon: icon || '' },
    userType,
    userTypeId: id || 'user',
    brokerageEnabled: !!told.brokerageEnabled,
  }
}

/** The signed-in user's own record, ready to be kept. */
export async function loadUser(): Promise<ApiResponse<StoredUser>> {
  const reply = await request<UserInfo>({ url: AUTH.USER_INFO })
  if (!hasSucceeded(reply) || !reply.data) return { ...reply, data: undefined }
  const { postCount, fansCount, followingCount } = reply.data
  globalDataStore.updateData({ postCount, fansCount, followingCount })
  return { ...reply, data: toStoredUser(reply.data, getUserInfo(), globalDataStore.getData()) }
}

export type ProfileChange = Partial<Pick<UserInfo, 'avatar' | 'nickname' | 'sex' | 'signature'>>

/** Changes these fields of the signed-in user's record; the others stay. */
export const updateUser = (change: ProfileChange) =>
  request({ url: AUTH.UPDATE_USER_INFO, method: 'PUT', data: change })

/** The new number of a change whose answer got lost. */
let unansweredMobile = ''

/** Each number is proven by a code of its own. True once the new one is in force. */
export async function changeMobile(change: { mobile: string; code: string; oldCode: string }) {
  const { mobile } = change
  // Both codes have served if it was carried out, and asking once more would be refused.
  if (unansweredMobile === mobile && (await loadUser()).data?.mobile === mobile) return { code: 0, data: true }
  unansweredMobile = ''
  return request<boolean>({ url: AUTH.UPDATE_MOBILE, method: 'PUT', data: change }).catch((failure) => {
    if (isOutcomeUnknown(failure)) unansweredMobile = mobile
    throw failure
  })
}

/** Deletes the signed-in user's account for good. */
export const deleteAccount = () => request({ url: AUTH.DELETE_USER, method: 'PUT' })

/** What to call a user. The stored record has one of two forms, and each may leave some of these out. */
export const displayName = (user: { nickname?: string; name?: string; username?: string } | null): string =>
  user?.nickname || user?.name || user?.username || ''

/** The link in a user's friend card; the scanner reads `uid` back from it. */
export const buildAddFriendLink = (userId: number | string): string =>
  settings.friendCardHost + fillPath('/pagesF/message/add-friend', { uid: userId })
