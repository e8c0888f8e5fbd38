import { randomInt } from 'node:crypto'
import type { UserInfo } from '../../app/data/users/user'
import { SEX } from '../../app/data/general/codes'
import { AUTH } from '../../app/services/endpoints/users'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, refuse } from '../core/routes'
import { readAccessToken } from '../core/request-limits'
import { COLLECTOR, FRIEND, COMMUNITY_USERS, XIAOLIN } from './sample-users'
import { defineTable, type Table } from '../core/store'

export { XIAOLIN, COLLECTOR, FRIEND }

export const ACCOUNTS = defineTable<UserInfo>(
  'accounts',
  () => [
    {
      ...createAccountRecord('13800000001', XIAOLIN),
      nickname: '小林',
      avatar: '/static/sample/person/woman.png',
      sex: SEX.FEMALE,
      signature: '和毛孩子们一起慢慢生活',
    },
    {
      ...createAccountRecord('13800000002', COLLECTOR),
      nickname: '阿满',
      avatar: '/static/sample/person/man-beard.png',
      signature: '家里只剩阳台没有鱼缸了',
    },
    { ...createAccountRecord('13800000003', FRIEND), nickname: '周周', avatar: '/static/sample/person/girl.png' },
    ...COMMUNITY_USERS.map(([id, nickname, face, signature]) => ({
      ...createAccountRecord(`138000000${id}`, id),
      nickname,
      avatar: `/static/sample/person/${face}.png`,
      signature,
    })),
  ],
  {
    // In the first versions `identityId` was not the id of the account, and accounts had no picture. This corrects
    // both.
    upgradeSavedRecord({ avatar, identityId: _, ...account }) {
      const defaults = createAccountRecord(account.mobile, account.id)
      return { ...defaults, ...account, avatar: avatar || defaults.avatar }
    },
  },
)

/** Numbers of the animal pictures that users have until they choose their own. */
const DEFAULT_AVATAR_NUMBERS = [1, 3, 4, 5, 6]

function createAccountRecord(mobile: string, id: number): UserInfo {
  return {
    id,
    // The number by which users find each other. Pages show it as "ID" or "UID".
    identityId: String(id),
    nickname: `用户${String(id).slice(-4)}`,
    avatar: `/static/cat/${DEFAULT_AVATAR_NUMBERS[id % DEFAULT_AVATAR_NUMBERS.length]}.png`,
    mobile,
    sex: SEX.UNKNOWN,
    signature: '',
    experience: 0,
  }
}

/** Creates an account with a random id, which reveals neither the mobile number nor the number of users. */
export function addAccount(accounts: Table<UserInfo>, mobile: string) {
  let id: number
  do id = randomInt(10_000_000, 100_000_000)
  while (accounts.get(id))
  return accounts.add(createAccountRecord(mobile, id))
}

/** Maximum length of the fields that users can change. */
const MAX_LENGTHS = { nickname: 20, signature: 50, avatar: 500 }

/** Routes with which users change their profile or delete their account. */
export const accounts: RouteModule = ({ api, store, bus }) => {
  const table = store.open(ACCOUNTS)

  api.put(AUTH.UPDATE_USER_INFO, ({ input, user }) => {
    const changes: Partial<UserInfo> = {}
    for (const [field, maxLength] of Object.entries(MAX_LENGTHS) as [keyof typeof MAX_LENGTHS, number][]) {
      if (!input.has(field)) continue
      changes[field] = input.text(field)
      if (changes[field].length > maxLength) refuse(NOT_POSSIBLE, `内容不能超过${maxLength}个字`)
    }
    if (changes.nickname === '') refuse(NOT_POSSIBLE, '昵称不能为空')
    if (input.has('sex')) {
      changes.sex = input.number('sex')
      if (!(Object.values(SEX) as unknown[]).includes(changes.sex)) refuse(400, '参数 sex 不正确')
    }
    table.update(user.id, changes)
    return ok(true)
  })

  /** Access tokens with which accounts were deleted. */
  const tokensOfDeletedUsers = new Set<string>()
  api.put(AUTH.DELETE_USER, publicRoute, (request) => {
    const token = readAccessToken(request)
    // The account is already deleted. The client repeats the request because it did not get the reply.
    if (tokensOfDeletedUsers.has(token)) return ok(true)
    const { id } = request.user
    bus.emit('account-deleted', id)
    store.removeUserRecords(id)
    table.remove(id)
    tokensOfDeletedUsers.add(token)
    return ok(true)
  })
}
