import { AUTH } from '../../services/endpoints/users'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import type { ResponseCache } from '../../services/response-cache'
import { storage } from '../../shell/storage'
import { getPerson, isMe, type Id, type PersonInfo } from './person'

/** The data at the top of a user's profile page. */
export interface ProfileHeader {
  avatar: string
  backgroundImage: string
  nickname: string
  /** The user's id. The page also shows it as text. */
  userId: Id
  identityId: string | null
  signature: string
  bio: string
  /** The signature, or a placeholder text. */
  desc: string
  followingCount: number
  fansCount: number
  /** Number of likes and favourites for everything that the user has written. */
  likesCount: number
}

type ServerUser = PersonInfo & { backgroundImage?: string }

const toProfileHeader = (user: ServerUser, userId: Id): ProfileHeader => ({
  avatar: user.avatar || '/static/cat/1.png',
  backgroundImage: user.backgroundImage || '/static/bg/17740657128557952.jpg',
  nickname: user.nickname || '用户昵称',
  userId: user.id || userId,
  identityId: user.identityId ?? null,
  signature: user.signature || '',
  bio: user.signature || '',
  desc: user.signature || '暂无个性签名',
  followingCount: user.followingCount || 0,
  fansCount: user.fansCount || 0,
  likesCount: user.likesCount || 0,
})

export const PLACEHOLDER_USER_ID = '0000000000'

/** Loads the data for the profile page of a user. If `userId` is missing, loads the data of the signed-in user. */
export async function loadProfile(userId?: Id): Promise<ApiResponse<ProfileHeader>> {
  const reply = await (userId ? getPerson(userId) : request<ServerUser>({ url: AUTH.USER_INFO }))
  const data =
    hasSucceeded(reply) && reply.data ? toProfileHeader(reply.data, userId ?? PLACEHOLDER_USER_ID) : undefined
  return { ...reply, data }
}

/** Stores the profile of the signed-in user on the phone. Another user of the same phone can't read it. */
export const ownProfileCache: ResponseCache = {
  getCachedData: <Value>() => {
    const profile = storage.get<ProfileHeader>('userInfo')
    return isMe(profile?.userId) ? (profile as Value) : undefined
  },
  setCachedData: (profile) => storage.trySet('userInfo', profile),
}
