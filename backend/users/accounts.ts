import { randomInt } from 'node:crypto'
import type { UserInfo } from '../../app/data/users/user'
import { SEX } from '../../app/data/general/codes'
import { AUTH } from '../../app/services/endpoints/users'
import { type Area, NOT_POSSIBLE, ok, open, refuse } from '../core/area'
import { tokenOf } from '../core/door'
import { COLLECTOR, FRIEND, NEIGHBOURS, XIAOLIN } from './sample-people'
import { defineTable, type Table } from '../core/store'

export { XIAOLIN, COLLECTOR, FRIEND }

export const ACCOUNTS = defineTable<UserInfo>(
  'accounts',
  () => [
    {
      ...newAccount('13800000001', XIAOLIN),
      nickname: '小林',
      avatar: '/static/sample/person/woman.png',
      sex: SEX.FEMALE,
      signature: '和毛孩子们一起慢慢生活',
    },
    {
      ...newAccount('13800000002', COLLECTOR),
      nickname: '阿满',
      avatar: '/static/sample/person/man-beard.png',
      signature: '家里只剩阳台没有鱼缸了',
    },
    { ...newAccount('13800000003', FRIEND), nickname: '周周', avatar: '/static/sample/person/girl.png' },
    ...NEIGHBOURS.map(([id, nickname, face, signature]) => ({
      ...newAccount(`138000000${id}`, id),
      nickname,
      avatar: `/static/sample/person/${face}.png`,
      signature,
    })),
  ],
  {
    // The first versions gave users a second number to tell each other, and no picture.
    upgrade({ avatar, identityId: _, ...account }) {
      const fresh = newAccount(account.mobile, account.id)
      return { ...fresh, ...account, avatar: avatar || fresh.avatar }
    },
  },
)

/** Animals that stand in for whoever has chosen no picture. */
const FACES = [1, 3, 4, 5, 6]

function newAccount(mobile: string, id: number): UserInfo {
  return {
    id,
    // Users tell each other this number. Pages call it ID or UID; it is the same one everywhere.
    identityId: String(id),
    nickname: `用户${String(id).slice(-4)}`,
    avatar: `/static/cat/${FACES[id % FACES.length]}.png`,
    mobile,
    sex: SEX.UNKNOWN,
    signature: '',
    experience: 0,
  }
}

/** The id says nothing of the mobile number, nor how many users there are. */
export function addAccount(accounts: Table<UserInfo>, mobile: string) {
  let id: number
  do id = randomInt(10_000_000, 100_000_000)
  while (accounts.get(id))
  return accounts.add(newAccount(mobile, id))
}

const LONGEST = { nickname: 20, signature: 50, avatar: 500 }

export const accounts: Area = ({ api, store, bus }) => {
  const all = store.open(ACCOUNTS)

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
      if (!(Object.values(SEX) as unknown[]).includes(changes.sex)) refuse(400, '参数 sex 不正确')
    }
    all.update(user.id, changes)
    return ok(true)
  })

  /** The tokens that asked for it. */
  const deletedBy = new Set<string>()
  api.put(AUTH.DELETE_USER, open, (request) => {
    const token = tokenOf(request)
    // The answer got lost, and the browser or the user has tried again.
    if (deletedBy.has(token)) return ok(true)
    const { id } = request.user
    bus.emit('account-deleted', id)
    store.forget(id)
    all.remove(id)
    deletedBy.add(token)
    return ok(true)
  })
}
