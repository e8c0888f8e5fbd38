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

test('a sign-in is stored in one form, whichever way it was told', () => {
  saveLoginData({ userId: 7, token: 'abc', expiresTime: '2030-01-01T00:00:00Z' })
  expect(storage.get('access_token')).toBe('abc')
  expect(storage.get('token_expires_time')).toBe(Date.UTC(2030, 0, 1))
  expect(isLoggedIn()).toBe(true)
})

test('listeners hear a begin and an end for each user, and nothing of a renewed token', () => {
  const heard: string[] = []
  onSessionBegin(() => heard.push('begin'))
  onSessionEnd(() => heard.push('end'))
  saveLoginData({ userId: 1, accessToken: 'a' })
  saveLoginData({ accessToken: 'b' })
  saveLoginData({ userId: '1', accessToken: 'c' })
  const theirs = ['index_spaceList_cache', 'global_petCount', 'ws_device_props_1']
  for (const key of theirs) storage.set(key, 3)
  saveLoginData({ userId: 2, accessToken: 'd' })
  expect(theirs.filter((key) => storage.get(key))).toEqual([])
  clearAuthData()
  expect(heard).toEqual(['begin', 'end', 'begin', 'end'])
  expect(storage.get('login_timestamp')).toBeDefined()
})

test('single fields of the user change for all who show them; a late change after the sign-out is lost', () => {
  const heard: unknown[] = []
  onUserInfoChange(() => heard.push(getUserInfo()))
  saveLoginData({ userId: 1, accessToken: 'a' })
  patchUserInfo({ nickname: '小林', level: { id: 3 } })
  patchUserInfo({ nickname: '阿林' })
  clearAuthStorage()
  patchUserInfo({ nickname: '小林' })
  expect(heard).toEqual([
    { nickname: '小林', level: { id: 3 } },
    { nickname: '阿林', level: { id: 3 } },
  ])
  expect(getUserInfo()).toBeNull()
})

test('a write that fails is tried three times, then raised', () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(() => saveLoginData({ accessToken: 'a' })).toThrow('full')
  expect(full).toHaveBeenCalledTimes(3)
  full.mockRestore()
})

test('the home cache goes with every pet position and nothing else', () => {
  for (const key of ['pet_pos_1', 'pet_pos_22', 'petCount', 'global_petCount']) storage.set(key, 1)
  clearHomeCache()
  expect(storage.keys()).toEqual(['global_petCount'])
})
