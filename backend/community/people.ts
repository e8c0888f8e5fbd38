import type { CommunityUser } from '../../app/data/community/person'
import { COMMUNITY, COMMUNITY_PATHS } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import { ACCOUNTS } from '../users/accounts'
import { type Area, type Input, NOT_POSSIBLE, ok, open, refuse, sameId } from '../core/area'
import type { Id, Store } from '../core/store'
import { notifyOfDeed } from '../users/notices'
import { phoneBookOf } from '../users/phone-book'
import { marksOf } from './marks'
import { readerOf, writingsOf } from './writings'

/** The numbers that stand on a user's page. */
export function socialNumbersOf(store: Store, userId: Id) {
  const marks = marksOf(store)
  const writings = writingsOf(store)
  const posts = writings.posts.where('creator', userId)
  return {
    postCount: posts.length,
    fansCount: marks.count('follow', userId),
    followingCount: marks.by(userId, 'follow').length,
    likesCount: posts.reduce((sum, post) => sum + writings.likesOf(post) + writings.favouritesOf(post), 0),
  }
}

/** Lists of users and posts count their pages by other names than the rest. */
export function currentPage<T>(list: T[], input: Input) {
  const size = Math.min(Math.max(input.number('limit') ?? input.number('pageSize') ?? 10, 1), 100)
  const start = (Math.max(input.number('current') ?? input.number('pageNo') ?? 1, 1) - 1) * size
  return list.slice(start, start + size)
}

/** Who follows whom. */
export const people: Area = ({ api, store, bus }) => {
  const marks = marksOf(store)
  const accounts = store.open(ACCOUNTS)
  const phoneBook = phoneBookOf(store)

  function rowOf({ id, nickname, avatar, signature }: UserInfo, reader?: UserInfo): CommunityUser {
    const hasFollowed = marks.has(reader?.id, 'follow', id)
    return { id, username: nickname, headerUrl: avatar, description: signature, hasFollowed }
  }

  function listPeople(path: string, find: (of: Id) => { person: Id; createTime: number }[]) {
    api.get<{ Params: { userId: string } }>(`${path}/:userId`, open, (request) => {
      const reader = readerOf(request)
      const rows = find(request.params.userId).flatMap(({ person, createTime }) => {
        const account = accounts.get(person)
        return account ? { account, followTime: createTime } : []
      })
      return ok(
        currentPage(rows, request.input).map(({ account, followTime }) => ({ ...rowOf(account, reader), followTime })),
      )
    })
  }
  listPeople(COMMUNITY.FOLLOWERS, (of) => marks.on('follow', of).map((mark) => ({ ...mark, person: mark.userId })))
  listPeople(COMMUNITY.FOLLOWEES, (of) => marks.by(of, 'follow').map((mark) => ({ ...mark, person: mark.of })))

  /** Whom many follow, and who has nothing to do with the reader yet. */
  function recommended(reader?: UserInfo): UserInfo[] {
    const follows = (one?: UserInfo, other?: UserInfo) => !!other && marks.has(one?.id, 'follow', other.id)
    const isNew = (one: UserInfo) => !sameId(one.id, reader?.id) && !follows(reader, one) && !follows(one, reader)
    const fans = ({ id }: UserInfo) => marks.count('follow', id)
    return accounts.filter((one) => fans(one) > 0 && isNew(one)).sort((a, b) => fans(b) - fans(a))
  }

  /** A number finds only the one person who has it, and only whole. */
  function found(word: string, reader?: UserInfo): Readonly<UserInfo>[] {
    const named = accounts.filter(({ id, nickname }) => nickname.toLowerCase().includes(word) || String(id) === word)
    const isNumber = /^(1\d{10}|\+\d{6,15})$/.test(word)
    if (!isNumber || !reader || phoneBook.isClosedTo(reader.id)) return named
    const owner = phoneBook.find(reader.id, word)
    return owner && !named.includes(owner) ? [owner, ...named] : named
  }

  // Without a word, people worth knowing.
  api.get(COMMUNITY.USER_SEARCH, open, (request) => {
    const keyword = request.input.text('keyword').toLowerCase()
    const reader = readerOf(request)
    const all = keyword ? found(keyword, reader) : recommended(reader)
    const list = currentPage(all, request.input).map((account) => rowOf(account, reader))
    return ok({ list, total: all.length })
  })

  /** Each kind of page names the user in its own way. */
  const named = (input: Input) => input.text('userId') || input.text('targetUserId') || input.text('entityId')

  api.get(COMMUNITY.FOLLOW, open, (request) => ok(marks.status(readerOf(request)?.id, 'follow', named(request.input))))

  function follow(user: UserInfo, input: Input, isFollowed: boolean) {
    const other = accounts.get(named(input)) ?? refuse(NOT_POSSIBLE, '用户不存在')
    if (sameId(other.id, user.id)) refuse(NOT_POSSIBLE, '不能关注自己')
    marks.set(user.id, 'follow', other.id, isFollowed)
    // Friends are two who follow each other.
    const deed: [string, string] = marks.has(other.id, 'follow', user.id)
      ? ['也关注了', '您，你们已经是好友。']
      : ['关注了', '您。您也关注对方，就是好友了。']
    const page = `/pagesB/user/visitor-profile/visitor-profile?userId=${user.id}`
    if (isFollowed) notifyOfDeed(store, other.id, user, ...deed, page)
    return ok(true)
  }
  api.post(COMMUNITY.FOLLOW, ({ user, input }) => follow(user, input, input.text('follow') !== 'false'))
  api.post(COMMUNITY_PATHS.UNFOLLOW, ({ user, input }) => follow(user, input, false))

  bus.on('account-deleted', (userId) => marks.forget(userId, ['follow']))
}
