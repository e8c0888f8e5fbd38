import type { ApiResponse } from '../../services/reply'
import { storage } from '../../shell/storage'
import { listFollowers, setFollowing, type CommunityUser, type Id } from './person'

/*
 * Two people are friends once each follows the other. Who follows alone has asked: the other one finds it among the
 * requests, and agrees by following back.
 */

export const addFriend = (userId: Id) => setFollowing(userId, true)

/** The backend knows no refusals, so this phone remembers them, apart for each user. */
const rejectedKey = () => `rejected_friends_${storage.get<Id>('user_id')}`
const rejected = () => storage.get<string[]>(rejectedKey()) ?? []
/** Somebody who asks anew later is to be heard again. */
const requestKey = ({ id, followTime }: CommunityUser) => `${id}@${followTime ?? ''}`

export const rejectFriend = (person: CommunityUser): boolean =>
  storage.trySet(rejectedKey(), [...new Set([...rejected(), requestKey(person)])])

/** The latest who have asked and still wait for an answer. */
export async function listFriendRequests(): Promise<ApiResponse<CommunityUser[]>> {
  const reply = await listFollowers(storage.get<Id>('user_id')!, { pageNo: 1, pageSize: 100 })
  const answered = new Set(rejected())
  return {
    ...reply,
    data: reply.data?.filter((person) => person.hasFollowed === false && !answered.has(requestKey(person))),
  }
}

/** The user in a friend card's link, or in whatever else a code says; undefined when it names none. */
export const friendInLink = (text: string): string | undefined => text.match(/uid=(\d+)/)?.[1]
export const isFriendLink = (text: string): boolean => text.includes('add-friend')
