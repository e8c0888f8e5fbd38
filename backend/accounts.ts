import { randomInt } from 'node:crypto'
import type { UserInfo } from '../app/data/user'
import { API_ENDPOINTS } from '../app/services/endpoints'
import { type Area, NOT_POSSIBLE, ok, refuse } from './area'
import { pointsOf } from './points'
import { defineTable } from './store'

/** Sample users: one with a bit of everything, one with very many spaces, one who was invited by the first. */
export const XIAOLIN = 1
export const COLLECTOR = 2
export const FRIEND = 3

export const ACCOUNTS = defineTable<UserInfo>(
  'accounts',
  () => [
    {
      ...newAccount('13800000001'),
      id: XIAOLIN,
      nickname: '小林',
      avatar: '/static/sample/person/woman.png',
      sex: 2,
      signature: '和毛孩子们一起慢慢生活',
    },
    {
      ...newAccount('13800000002'),
      id: COLLECTOR,
      nickname: '阿满',
      avatar: '/static/sample/person/man-beard.png',
      signature: '家里只剩阳台没有鱼缸了',
    },
    { ...newAccount('13800000003'), id: FRIEND, nickname: '周周', avatar: '/static/sample/person/girl.png' },
  ],
  { upgrade: (account) => ({ ...newAccount(account.mobile), ...account }) },
)

export function newAccount(mobile: string) {
  // Others see this number, so it says nothing of the mobile number.
  const identityId = String(randomInt(10_000_000, 100_000_000))
  return {
    identityId,
    nickname: `用户${identityId.slice(-4)}`,
    avatar: '',
    mobile,
    sex: 0,
    signature: '',
    experience: 0,
    postCount: 0,
    fansCount: 0,
    followingCount: 0,
  }
}

export const accounts: Area = ({ api, store }) => {
  const all = store.open(ACCOUNTS)

  api.get(API_ENDPOINTS.AUTH.USER_INFO, ({ user }) => ok({ ...user, point: pointsOf(store, user.id).balance }))

  /** What everybody may know of a user. */
  api.get(API_ENDPOINTS.AUTH.USER_BASIC_INFO, ({ input }) => {
    const account = all.get(input.text('userId')) ?? refuse(NOT_POSSIBLE, '用户不存在')
    const { id, identityId, nickname, avatar, sex, signature } = account
    return ok({ id, identityId, nickname, avatar, sex, signature })
  })
}
