import { COMMUNITY, COMMUNITY_PATHS } from '../../services/endpoints/community'
import { AUTH } from '../../services/endpoints/users'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import type { Time } from '../general/time-labels'
import { searchedFor } from '../users/phone-number'
import type { UserInfo } from '../users/user'

export type Id = number | string

/** A user as lists of the community show them. */
export interface CommunityUser {
  id: Id
  username?: string
  headerUrl?: string
  /** Their signature. */
  description?: string
  /** Of a list of followers or followees: when that began. */
  followTime?: Time
  /** Whether the signed-in user follows them. Only `false` means no. */
  hasFollowed?: boolean
}

/** A user as their own page shows them. */
export type PersonInfo = Pick<UserInfo, 'id' | 'identityId' | 'nickname' | 'avatar' | 'sex' | 'signature'> &
  Partial<Pick<UserInfo, 'postCount' | 'fansCount' | 'followingCount' | 'likesCount'>>

/** Ids come as numbers and as texts; both name the same thing. 0 and nothing name none. */
export const isSame = (a: Id | null | undefined, b: Id | null | undefined): boolean => !!a && String(a) === String(b)
export const isMe = (userId: Id | null | undefined): boolean => isSame(storage.get<Id>('user_id'), userId)

export const getPerson = (userId: Id) => request<PersonInfo>({ url: AUTH.USER_BASIC_INFO, data: { userId } })

// ---- Who follows whom ----------------------------------------------------------------------------------------------

/** These lists are plain: a page that is not full is the last one. */
const listPeople =
  (endpoint: string) =>
  (userId: Id, { pageNo, pageSize }: PageQuery) =>
    request<CommunityUser[]>({ url: `${endpoint}/${userId}`, data: { current: pageNo, limit: pageSize } })

export const listFollowers = listPeople(COMMUNITY.FOLLOWERS)
export const listFollowees = listPeople(COMMUNITY.FOLLOWEES)

export const searchPeople = (keyword: string, { pageNo, pageSize }: PageQuery = { pageNo: 1, pageSize: 50 }) =>
  request<PageResult<CommunityUser> | CommunityUser[]>({
    url: COMMUNITY.USER_SEARCH,
    data: { keyword: searchedFor(keyword), current: pageNo, limit: pageSize },
  })

/**
 * The backend hears of a follow in three forms: posts and the lists of people name an "entity", articles a `userId`,
 * profiles a `targetUserId`.
 */
export type FollowForm = 'entity' | 'userId' | 'targetUserId'

/** The number of a user among the things that can be followed. */
const USER = 3

export function setFollowing(userId: Id, isFollowed: boolean, form: FollowForm = 'entity') {
  const isEntity = form === 'entity'
  return request({
    url: isFollowed || !isEntity ? COMMUNITY.FOLLOW : COMMUNITY_PATHS.UNFOLLOW,
    method: 'POST',
    data: isEntity ? { entityType: USER, entityId: userId } : { [form]: userId, follow: isFollowed },
  })
}

/** 1 or true when the signed-in user follows them. */
export const getFollowing = (userId: Id, form: Exclude<FollowForm, 'entity'> = 'userId') =>
  request<number | boolean>({ url: COMMUNITY.FOLLOW, data: { [form]: userId } })
