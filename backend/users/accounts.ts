import { randomInt } from 'node:crypto'
import type { UserInfo } from '../../app/data/users/user'
import { AUTH } from '../../app/services/endpoints/users'
import { type Area, NOT_POSSIBLE, ok, open, refuse } from '../core/area'
import { socialNumbersOf } from '../community/people'
import { pointsOf } from './points'
import { COLLECTOR, FRIEND, NEIGHBOURS, XIAOLIN } from './sample-people'
import { defineTable } from '../core/store'

export { XIAOLIN, COLLECTOR, FRIEND }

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
    ...NEIGHBOURS.map(([id, nickname, face, signature]) => ({
      ...newAccount(`138000000${id}`),
      id,
      nickname,
      avatar: `/static/sample/person/${face}.png`,
      signature,
    })),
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
  }
}

const LONGEST = { nickname: 20, signature: 50, avatar: 500 }

export const accounts: Area = ({ api, store, bus }) => {
  const all = store.open(ACCOUNTS)

  api.get(AUTH.USER_INFO, ({ user }) =>
    ok({ ...user, ...socialNumbersOf(store, user.id), point: pointsOf(store, user.id).balance }),
  )

  api.put(AUTH.UPDATE_USER_INFO, ({ input, user }) => {
    const changes: Partial<UserInfo> = {}
    for (const [field, longest] of Object.entries(LONGEST) as [keyof typeof LONGEST, number][]) {
      if (!input.has(field)) continue
      changes[field] = input.text(field)
      if (changes[field].length > longest) refuse(NOT_POSSIBLE, `内容不能超过${longest}个字`)
    }
    if (changes.nickname === '') refuse(NOT_POSSIBLE, '昵称不能为空')
    if (input.has('sex')) {
      changes.sex = input.number('sex')
      if (![0, 1, 2].includes(changes.sex!)) refuse(400, '参数 sex 不正确')
    }
    all.update(user.id, changes)
    return ok(true)
  })

  api.put(AUTH.DELETE_USER, ({ user }) => {
    bus.emit('account-deleted', user.id)
    store.forget(user.id)
    all.remove(user.id)
    return ok(true)
  })

  /** What everybody may know of a user. */
  api.get(AUTH.USER_BASIC_INFO, open, ({ input }) => {
    const account = all.get(input.text('userId')) ?? refuse(NOT_POSSIBLE, '用户不存在')
    const { id, identityId, nickname, avatar, sex, signature } = account
    return ok({ id, identityId, nickname, avatar, sex, signature, ...socialNumbersOf(store, id) })
  })
}
