import { COMMUNITY, COMMUNITY_PATHS } from '../../services/endpoints/community'
import { AUTH } from '../../services/endpoints/users'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import type { Time } from '../general/time-labels'
import { cleanSearchKeyword } from '../users/phone-number'
import type { UserInfo } from '../users/user'

export type Id = number | string

/** A user as the lists of the community return them. */
export interface CommunityUser {
  id: Id
  username?: string
  headerUrl?: string
  /** A short text that the user has written for their profile page. `UserInfo` calls it `signature`. */
  description?: string
  /** When one user began to follow the other. Only present in lists of followers and of followed users. */
  followTime?: Time
  /** Whether the signed-in user follows this user. Only `false` means no, because the field may be missing. */
  hasFollowed?: boolean
}

/** A user with the data that their profile page shows. */
export type PersonInfo = Pick<UserInfo, 'id' | 'identityId' | 'nickname' | 'avatar' | 'sex' | 'signature'> &
  Partial<Pick<UserInfo, 'postCount' | 'fansCount' | 'followingCount' | 'likesCount'>>

/** Whether two ids are the same, even if one is a number and the other a text. Returns false for missing ids and 0. */
export const isSameId = (a: Id | null | undefined, b: Id | null | undefined): boolean => !!a && String(a) === String(b)
/** Whether an id belongs to the signed-in user. */
export const isMe = (userId: Id | null | undefined): boolean => isSameId(storage.get<Id>('user_id'), userId)

export const getPerson = (userId: Id) => request<PersonInfo>({ url: AUTH.USER_BASIC_INFO, data: { userId } })

// ---- Who follows whom ----------------------------------------------------------------------------------------------

/**
 * Creates a function that requests one page of users from an endpoint. The reply doesn't contain the total number, so a
 * page that is not full is the last one.
 */
const createUserListRequest =
  (endpoint: string) =>
  (userId: Id, { pageNo, pageSize }: PageQuery) =>
    request<CommunityUser[]>({ url: `${endpoint}/${userId}`, data: { current: pageNo, limit: pageSize } })

export const listFollowers = createUserListRequest(COMMUNITY.FOLLOWERS)
export const listFollowees = createUserListRequest(COMMUNITY.FOLLOWEES)

export const searchPeople = (keyword: string, { pageNo, pageSize }: PageQuery = { pageNo: 1, pageSize: 50 }) =>
  request<PageResult<CommunityUser> | CommunityUser[]>({
    url: COMMUNITY.USER_SEARCH,
    data: { keyword: cleanSearchKeyword(keyword), current: pageNo, limit: pageSize },
  })

/**
 * The fields with which a request names the user to follow. The backend expects different fields from different pages:
 * `entityType` and `entityId` from posts and lists of users, `userId` from articles, `targetUserId` from profiles.
 */
export type FollowRequestFormat = 'entity' | 'userId' | 'targetUserId'

/** The `entityType` of users. */
const USER_ENTITY = 3

export function setFollowing(userId: Id, isFollowed: boolean, requestFormat: FollowRequestFormat = 'entity') {
  const isEntity = requestFormat === 'entity'
  return request({
    url: isFollowed || !isEntity ? COMMUNITY.FOLLOW : COMMUNITY_PATHS.UNFOLLOW,
    method: 'POST',
    data: isEntity ? { entityType: USER_ENTITY, entityId: userId } : { [requestFormat]: userId, follow: isFollowed },
  })
}

/** Requests whether the signed-in user follows another user. The reply contains 1 or true if so. */
export const getFollowStatus = (userId: Id, requestFormat: Exclude<FollowRequestFormat, 'entity'> = 'userId') =>
  request<number | boolean>({ url: COMMUNITY.FOLLOW, data: { [requestFormat]: userId } })
