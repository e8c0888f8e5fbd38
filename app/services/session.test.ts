import { expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import {
  clearAuthData,
  clearAuthStorage,
  clearHomeCache,
  getUserInfo,
  isLoggedIn,
  onSessionBegin,
  onSessionEnd,
  onUserInfoChange,
  patchUserInfo,
  saveLoginData,
} from './session'

test('stores the token and its expiry in the same form for all kinds of sign-in', () => {
  saveLoginData({ userId: 7, token: 'abc', expiresTime: '2030-01-01T00:00:00Z' })
  expect(storage.get('access_token')).toBe('abc')
  expect(storage.get('token_expires_time')).toBe(Date.UTC(2030, 0, 1))
  expect(isLoggedIn()).toBe(true)
})

test('notifies listeners when a session begins or ends, but not when a token is renewed', () => {
  const received: string[] = []
  onSessionBegin(() => received.push('begin'))
  onSessionEnd(() => received.push('end'))
  saveLoginData({ userId: 1, accessToken: 'a' })
  saveLoginData({ accessToken: 'b' })
  saveLoginData({ userId: '1', accessToken: 'c' })
  const userKeys = ['index_spaceList_cache', 'global_petCount', 'ws_device_props_1']
  for (const key of userKeys) storage.set(key, 3)
  saveLoginData({ userId: 2, accessToken: 'd' })
  expect(userKeys.filter((key) => storage.get(key))).toEqual([])
  clearAuthData()
  expect(received).toEqual(['begin', 'end', 'begin', 'end'])
  expect(storage.get('login_timestamp')).toBeDefined()
})

test('changes single fields of the user and notifies listeners, but does nothing after the sign-out', () => {
  const received: unknown[] = []
  onUserInfoChange(() => received.push(getUserInfo()))
  saveLoginData({ userId: 1, accessToken: 'a' })
  patchUserInfo({ nickname: '小林', level: { id: 3 } })
  patchUserInfo({ nickname: '阿林' })
  clearAuthStorage()
  patchUserInfo({ nickname: '小林' })
  expect(received).toEqual([
    { nickname: '小林', level: { id: 3 } },
    { nickname: '阿林', level: { id: 3 } },
  ])
  expect(getUserInfo()).toBeNull()
})

test('tries to write to the storage three times, then throws the error', () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(() => saveLoginData({ accessToken: 'a' })).toThrow('full')
  expect(full).toHaveBeenCalledTimes(3)
  full.mockRestore()
})

test('clearHomeCache removes the data of the home tab and all pet positions, but nothing else', () => {
  for (const key of ['pet_pos_1', 'pet_pos_22', 'petCount', 'global_petCount']) storage.set(key, 1)
  clearHomeCache()
  expect(storage.keys()).toEqual(['global_petCount'])
})
