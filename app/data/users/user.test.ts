import { expect, test } from 'vitest'
import type { Counters } from '../../services/counters'
import { toStoredUser } from './user'

const noCounters = {} as Counters

test('keeps stored fields that the backend does not return, unless they belong to another user', () => {
  const storedUser = { id: 1, name: '小林', nickname: '小林', avatar: '/a.png', backgroundImage: '/b.jpg' }
  expect(toStoredUser({ id: 1 }, storedUser, noCounters)).toMatchObject({
    nickname: '用户',
    name: '小林',
    username: '',
    avatar: '/a.png',
    backgroundImage: '/b.jpg',
  })
  const next = toStoredUser({ id: 2 }, storedUser, noCounters)
  expect(next).toMatchObject({ name: '用户', avatar: '' })
  expect(next).not.toHaveProperty('backgroundImage')
})

test.each([
  [{ sex: 2 }, { gender: '女' }],
  [{ sex: 7 }, { gender: '未知' }],
  [{ signature: '' }, { desc: '暂无个性签名' }],
  [{ level: null }, { level: { id: null, name: '普通用户', level: 0, icon: '' }, userTypeId: 'user' }],
  [{ level: { id: 3, name: '铲屎官' } }, { userType: '铲屎官', userTypeId: 3 }],
])('stores a user with %j as %j', (user, stored) => expect(toStoredUser(user, null, noCounters)).toMatchObject(stored))
