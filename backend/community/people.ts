/*
 * Serves the relation between users: who follows whom, lists of followers and followees, user
 * search and recommendations. A follow is a mark of kind 'follow' that one user sets on the id of
 * another, so the routes read and write the same marks, and counts and friendship are derived from
 * them instead of being saved. Accounts pass through `toCommunityUser()` before they leave a list
 * route, which adds whether the reader follows them. The paging helper is also used by the search
 * for posts.
 */
import type { CommunityUser } from '../../app/data/community/person'
import { COMMUNITY, COMMUNITY_PATHS } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import { ACCOUNTS } from '../users/accounts'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, publicRoute, refuse, isSameId } from '../core/routes'
import type { Id, Store } from '../core/store'
import { addCommunityNotice } from '../users/notices'
import { createPhoneBook } from '../users/phone-book'
import { createMarkAccess } from './marks'
import { findSignedInUser, createWritingAccess } from './writings'

/** Returns the numbers that are shown on the page of a user. */
export function getProfileCounts(store: Store, userId: Id) {
  const marks = createMarkAccess(store)
  const writings = createWritingAccess(store)
  // Questions are in the same table as ideas and articles, so they count as posts here, and their
  // likes and favourites are part of the sum.
  const posts = writings.posts.where('creator', userId)
  return {
    postCount: posts.length,
    fansCount: marks.countMarks('follow', userId),
    followingCount: marks.getGivenMarks(userId, 'follow').length,
    likesCount: posts.reduce((sum, post) => sum + writings.countLikes(post) + writings.countFavourites(post), 0),
  }
}

/** Like `paginate()`, for pages that send `current` and `limit` instead of `pageNo` and `pageSize`. */
export function paginateUsersOrPosts<T>(list: T[], input: Input) {
  // Limits the page size to 1 to 100: a `limit` of 500 becomes 100, and 0 becomes 1.
  const size = Math.min(Math.max(input.number('limit') ?? input.number('pageSize') ?? 10, 1), 100)
  // Pages start at 1, and smaller numbers are treated as 1. With `current` 3 and `limit` 20, the
  // page starts at index 40. A page after the end is empty.
  const start = (Math.max(input.number('current') ?? input.number('pageNo') ?? 1, 1) - 1) * size
  return list.slice(start, start + size)
}

/** Routes to find, follow and list users. */
export const people: RouteModule = ({ api, store, bus }) => {
  const marks = createMarkAccess(store)
  const accounts = store.open(ACCOUNTS)
  const phoneBook = createPhoneBook(store)

  // Names the fields one by one, so that anything else an account contains stays out of the
  // response.
  function toCommunityUser({ id, nickname, avatar, signature }: UserInfo, reader?: UserInfo): CommunityUser {
    const hasFollowed = marks.hasMarked(reader?.id, 'follow', id)
    return { id, username: nickname, headerUrl: avatar, description: signature, hasFollowed }
  }

  // Both lists differ only in which side of the mark is the listed person. `findUsers` returns
  // that side as `person`, and the rest is shared.
  function addUserListRoute(path: string, findUsers: (userId: Id) => { person: Id; createTime: number }[]) {
    api.get<{ Params: { userId: string } }>(`${path}/:userId`, publicRoute, (request) => {
      const reader = findSignedInUser(request)
      // Skips marks whose account no longer exists. This happens before paging, so that such marks
      // leave no gaps in a page.
      const rows = findUsers(request.params.userId).flatMap(({ person, createTime }) => {
        const account = accounts.get(person)
        return account ? { account, followTime: createTime } : []
      })
      return ok(
        paginateUsersOrPosts(rows, request.input).map(({ account, followTime }) => ({
          ...toCommunityUser(account, reader),
          followTime,
        })),
      )
    })
  }
  addUserListRoute(COMMUNITY.FOLLOWERS, (userId) =>
    marks.getReceivedMarks('follow', userId).map((mark) => ({ ...mark, person: mark.userId })),
  )
  addUserListRoute(COMMUNITY.FOLLOWEES, (userId) =>
    marks.getGivenMarks(userId, 'follow').map((mark) => ({ ...mark, person: mark.of })),
  )

  /**
   * Recommends users who have followers and no connection with the reader: neither of them follows the other. Those
   * with the most followers come first.
   */
  function getRecommendedUsers(reader?: UserInfo): UserInfo[] {
    const isFollowing = (follower?: UserInfo, followed?: UserInfo) =>
      !!followed && marks.hasMarked(follower?.id, 'follow', followed.id)
    const isStrangerToReader = (account: UserInfo) =>
      !isSameId(account.id, reader?.id) && !isFollowing(reader, account) && !isFollowing(account, reader)
    const countFollowers = ({ id }: UserInfo) => marks.countMarks('follow', id)
    return accounts
      .filter((account) => countFollowers(account) > 0 && isStrangerToReader(account))
      .sort((a, b) => countFollowers(b) - countFollowers(a))
  }

  /** Finds users by a part of their name, by their id or by their complete mobile number. */
  function searchUsers(searchText: string, reader?: UserInfo): Readonly<UserInfo>[] {
    // Expects `searchText` in lower case, because only the nickname is converted here. The route
    // does that before the call.
    const matchingUsers = accounts.filter(
      ({ id, nickname }) => nickname.toLowerCase().includes(searchText) || String(id) === searchText,
    )
    // Only a complete number counts: 11 digits that start with 1, or a plus sign and 6 to 15
    // digits. A part of a number finds nobody by phone.
    const isNumber = /^(1\d{10}|\+\d{6,15})$/.test(searchText)
    // The check for too many searches comes last, so it is only reached by a signed-in reader who
    // sends a complete number. Over the limit, the search still returns the matches by name and
    // id.
    if (!isNumber || !reader || phoneBook.hasSearchedTooOften(reader.id)) return matchingUsers
    const owner = phoneBook.findAccountByMobile(reader.id, searchText)
    return owner && !matchingUsers.includes(owner) ? [owner, ...matchingUsers] : matchingUsers
  }

  // Without a keyword, recommends users.
  api.get(COMMUNITY.USER_SEARCH, publicRoute, (request) => {
    const keyword = request.input.text('keyword').toLowerCase()
    const reader = findSignedInUser(request)
    const users = keyword ? searchUsers(keyword, reader) : getRecommendedUsers(reader)
    // Converts after paging, so that follow marks are looked up for at most 100 users. The total
    // still counts all matches.
    const list = paginateUsersOrPosts(users, request.input).map((account) => toCommunityUser(account, reader))
    return ok({ list, total: users.length })
  })

  /** The pages of the app send the id of a user in different parameters. */
  const readUserId = (input: Input) => input.text('userId') || input.text('targetUserId') || input.text('entityId')

  api.get(COMMUNITY.FOLLOW, publicRoute, (request) =>
    ok(marks.getMarkStatus(findSignedInUser(request)?.id, 'follow', readUserId(request.input))),
  )

  // Handles both directions. The other user must exist and must not be the user who sends the
  // request.
  function setFollowed(user: UserInfo, input: Input, isFollowed: boolean) {
    const followedUser = accounts.get(readUserId(input)) ?? refuse(NOT_POSSIBLE, '用户不存在')
    if (isSameId(followedUser.id, user.id)) refuse(NOT_POSSIBLE, '不能关注自己')
    marks.setMark(user.id, 'follow', followedUser.id, isFollowed)
    // Two users who follow each other are friends.
    const noticeTexts: [string, string] = marks.hasMarked(followedUser.id, 'follow', user.id)
      ? ['也关注了', '您，你们已经是好友。']
      : ['关注了', '您。您也关注对方，就是好友了。']
    const page = `/pagesB/user/visitor-profile/visitor-profile?userId=${user.id}`
    // Only a new follow is announced. Unfollowing changes the mark silently.
    if (isFollowed) addCommunityNotice(store, followedUser.id, user, ...noticeTexts, page)
    return ok(true)
  }
  // This route can also unfollow: only the text 'false' does so, and a request without `follow`
  // follows.
  api.post(COMMUNITY.FOLLOW, ({ user, input }) => setFollowed(user, input, input.text('follow') !== 'false'))
  api.post(COMMUNITY_PATHS.UNFOLLOW, ({ user, input }) => setFollowed(user, input, false))

  // The list of followees skips deleted accounts, but `followingCount` counts marks. Without this,
  // it would stay too high for everyone who followed the deleted user.
  bus.on('account-deleted', (userId) => marks.removeReceivedMarks(userId, ['follow']))
}
