import { expect, test } from 'vitest'
import type { Counters } from '../../services/counters'
import { toStoredUser } from './user'

const none = {} as Counters

test('what the backend leaves out stays as it was, unless another user held the phone before', () => {
  const held = { id: 1, name: '小林', nickname: '小林', avatar: '/a.png', backgroundImage: '/b.jpg' }
  expect(toStoredUser({ id: 1 }, held, none)).toMatchObject({
    nickname: '用户',
    name: '小林',
    username: '',
    avatar: '/a.png',
    backgroundImage: '/b.jpg',
  })
  const next = toStoredUser({ id: 2 }, held, none)
  expect(next).toMatchObject({ name: '用户', avatar: '' })
  expect(next).not.toHaveProperty('backgroundImage')
})

test.each([
  [{ sex: 2 }, { gender: '女' }],
  [{ sex: 7 }, { gender: '未知' }],
  [{ signature: '' }, { desc: '暂无个性签名' }],
  [{ level: null }, { level: { id: null, name: '普通用户', level: 0, icon: '' }, userTypeId: 'user' }],
  [{ level: { id: 3, name: '铲屎官' } }, { userType: '铲屎官', userTypeId: 3 }],
])('%j is kept as %j', (told, kept) => expect(toStoredUser(told, null, none)).toMatchObject(kept))
