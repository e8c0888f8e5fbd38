import type { ApiResponse } from '../../services/reply'
import { storage } from '../../shell/storage'
import { listFollowers, setFollowing, type CommunityUser, type Id } from './person'

/**
 * Sends or accepts a friend request by following the user. Two users are friends when each of them follows the other.
 */
export const addFriend = (userId: Id) => setFollowing(userId, true)

/**
 * Returns the storage key for the friend requests that the signed-in user has rejected. They are stored on the phone,
 * because the backend can't store them.
 */
const buildRejectedFriendRequestsKey = () => `rejected_friends_${storage.get<Id>('user_id')}`
const readRejectedFriendRequests = () => storage.get<string[]>(buildRejectedFriendRequestsKey()) ?? []
/** Returns a key for a friend request. It contains the time, so that a rejected user can send a new request later. */
const buildFriendRequestKey = ({ id, followTime }: CommunityUser) => `${id}@${followTime ?? ''}`

export const rejectFriendRequest = (user: CommunityUser): boolean =>
  storage.trySet(buildRejectedFriendRequestsKey(), [
    ...new Set([...readRejectedFriendRequests(), buildFriendRequestKey(user)]),
  ])

/**
 * Returns the users whose friend request has neither been accepted nor rejected. Only the latest 100 followers are
 * checked.
 */
export async function listFriendRequests(): Promise<ApiResponse<CommunityUser[]>> {
  const reply = await listFollowers(storage.get<Id>('user_id')!, { pageNo: 1, pageSize: 100 })
  const rejectedRequests = new Set(readRejectedFriendRequests())
  return {
    ...reply,
    data: reply.data?.filter(
      (user) => user.hasFollowed === false && !rejectedRequests.has(buildFriendRequestKey(user)),
    ),
  }
}

/** Returns the user id from the link of a friend card. Returns undefined if the scanned text contains none. */
export const findFriendId = (scannedText: string): string | undefined => scannedText.match(/uid=(\d+)/)?.[1]
export const isFriendLink = (scannedText: string): boolean => scannedText.includes('add-friend')
