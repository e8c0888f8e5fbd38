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

/** The signed-in user as the backend returns it. */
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
  /** Number of likes and favourites for everything that the user has written. */
  likesCount?: number
}

/** The signed-in user as it is stored on the phone: the data from the backend, and texts that pages show. */
export interface StoredUser extends Omit<UserInfo, keyof Counters>, Counters {
  /** The name that pages show. */
  name: string
  username: string
  telephone: string
  gender: string
  /** The signature, or a placeholder text. */
  desc: string
  level: UserLevel
  userType: string
  userTypeId: number | string
}

/** The reply to a sign-in or a token renewal. */
export interface LoginData {
  userId?: number | string
  accessToken?: string
  /** Some backends return the access token under this name. */
  token?: string
  refreshToken?: string
  /** Milliseconds since the epoch, or a date text. */
  expiresTime?: number | string
  openid?: string
  userInfo?: UserInfo
}

export const GENDERS: Record<number, string> = { [SEX.MALE]: '男', [SEX.FEMALE]: '女' }

/** Fields of the stored user that the app doesn't fill yet. */
const UNUSED_FIELDS = {
  email: '',
  realName: '',
  birthday: '',
  idNumber: '',
  company: '',
  status: '',
  loggedIn: false,
  createTime: 0,
}

/** Returns the texts that pages show for a user. They are stored together with the fields from which they are made. */
export const formatProfileTexts = ({ nickname, sex = 0, signature }: ProfileChange) => ({
  name: nickname ?? '',
  username: nickname ?? '',
  gender: GENDERS[sex] ?? '未知',
  desc: signature || '暂无个性签名',
})

/**
 * Converts a user from the backend into the form that is stored. Fields that the backend doesn't return keep their
 * stored values, unless those belong to another user.
 */
export function toStoredUser(
  user: Partial<UserInfo>,
  storedUser: Partial<StoredUser> | null,
  counters: Counters,
): StoredUser {
  const previousFields = storedUser && String(storedUser.id) === String(user.id ?? storedUser.id) ? storedUser : {}
  const { nickname, mobile = '', signature = '', sex = 0 } = user
  const { id = null, name, level, icon } = user.level ?? {}
  const userType = name || '普通用户'
  return {
    ...UNUSED_FIELDS,
    ...previousFields,
    ...counters,
    id: user.id ?? previousFields.id!,
    identityId: user.identityId ?? null,
    ...formatProfileTexts(user),
    nickname: nickname || '用户',
    name: nickname || displayName(previousFields) || '用户',
    avatar: $staticUrl(user.avatar || previousFields.avatar),
    mobile,
    telephone: mobile,
    sex,
    signature,
    point: user.point || 0,
    experience: user.experience || 0,
    level: { id, name: userType, level: level || 0, icon: icon || '' },
    userType,
    userTypeId: id || 'user',
    brokerageEnabled: !!user.brokerageEnabled,
  }
}

/** Requests the signed-in user and converts it into the form that is stored. */
export async function loadUser(): Promise<ApiResponse<StoredUser>> {
  const reply = await request<UserInfo>({ url: AUTH.USER_INFO })
  if (!hasSucceeded(reply) || !reply.data) return { ...reply, data: undefined }
  const { postCount, fansCount, followingCount } = reply.data
  globalDataStore.updateData({ postCount, fansCount, followingCount })
  return { ...reply, data: toStoredUser(reply.data, getUserInfo(), globalDataStore.getData()) }
}

export type ProfileChange = Partial<Pick<UserInfo, 'avatar' | 'nickname' | 'sex' | 'signature'>>

/** Changes the given fields of the signed-in user. */
export const updateUser = (change: ProfileChange) =>
  request({ url: AUTH.UPDATE_USER_INFO, method: 'PUT', data: change })

/** The new phone number from the latest request to change it, if the reply to this request was lost. */
let unansweredMobile = ''

/**
 * Changes the phone number of the signed-in user. `code` was sent to the new number and `oldCode` to the old one. The
 * reply contains true if the number was changed.
 */
export async function changeMobile(change: { mobile: string; code: string; oldCode: string }) {
  const { mobile } = change
  // If the reply was lost, the user may try again. But each code can be used only once, so the backend would refuse a
  // second request after a successful first one. Therefore check first whether the number has already been changed.
  if (unansweredMobile === mobile && (await loadUser()).data?.mobile === mobile) return { code: 0, data: true }
  unansweredMobile = ''
  return request<boolean>({ url: AUTH.UPDATE_MOBILE, method: 'PUT', data: change }).catch((error) => {
    if (isOutcomeUnknown(error)) unansweredMobile = mobile
    throw error
  })
}

/** Deletes the account of the signed-in user permanently. */
export const deleteAccount = () => request({ url: AUTH.DELETE_USER, method: 'PUT' })

/**
 * Returns the name to show for a user, or an empty text. Some fields may be missing, because the stored user has one of
 * two forms.
 */
export const displayName = (user: { nickname?: string; name?: string; username?: string } | null): string =>
  user?.nickname || user?.name || user?.username || ''

/** Returns the link for a user's friend card. The scanner reads the user's id from `uid`. */
export const buildAddFriendLink = (userId: number | string): string =>
  settings.friendCardHost + fillPath('/pagesF/message/add-friend', { uid: userId })
