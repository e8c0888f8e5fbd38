import { AUTH } from '../../services/endpoints/users'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import type { ResponseCache } from '../../services/response-cache'
import { storage } from '../../shell/storage'
import { getPerson, isMe, type Id, type PersonInfo } from './person'

/** What stands at the top of a user's page in the community. */
export interface ProfileHeader {
  avatar: string
  backgroundImage: string
  nickname: string
  /** The number that the page shows; whose header this is. */
  userId: Id
  identityId: string | null
  signature: string
  bio: string
  /** The signature, or that there is none. */
  desc: string
  followingCount: number
  fansCount: number
  /** Likes and favourites of all that the user has written. */
  likesCount: number
}

type Told = PersonInfo & { backgroundImage?: string }

const headerOf = (told: Told, userId: Id): ProfileHeader => ({
  avatar: told.avatar || '/static/cat/1.png',
  backgroundImage: told.backgroundImage || '/static/bg/17740657128557952.jpg',
  nickname: told.nickname || '用户昵称',
  userId: told.id || userId,
  identityId: told.identityId ?? null,
  signature: told.signature || '',
  bio: told.signature || '',
  desc: told.signature || '暂无个性签名',
  followingCount: told.followingCount || 0,
  fansCount: told.fansCount || 0,
  likesCount: told.likesCount || 0,
})

export const NO_NUMBER = '0000000000'

/** Of the signed-in user unless another one is named. */
export async function loadProfile(userId?: Id): Promise<ApiResponse<ProfileHeader>> {
  const reply = await (userId ? getPerson(userId) : request<Told>({ url: AUTH.USER_INFO }))
  const data = hasSucceeded(reply) && reply.data ? headerOf(reply.data, userId ?? NO_NUMBER) : undefined
  return { ...reply, data }
}

/** The signed-in user's own header, as the phone keeps it. Another user of the same phone does not see it. */
export const ownProfileCopy: ResponseCache = {
  get: <Value>() => {
    const kept = storage.get<ProfileHeader>('userInfo')
    return isMe(kept?.userId) ? (kept as Value) : undefined
  },
  set: (profile) => storage.trySet('userInfo', profile),
}
