import { expect, test, vi } from 'vitest'
import { chatCache } from '../../services/chat-cache'
import { storage } from '../../shell/storage'
import { clearCache } from './clear-cache'

const chats = ['chat_list_cache_user_1', 'chat_messages_7_user_2', 'chat_messages_index_user_anonymous']
const own = ['access_token', 'user_info', 'hasShowGuide', 'dark_mode', 'user_points']
const caches = ['dict_cache_x', 'saved_credentials', 'selectedCoupon', 'UNI_PUSH_CLIENT_ID']

test('clearing the cache keeps the user and the chats; clearing the chats takes those of everybody', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  for (const key of [...chats, ...own, ...caches]) storage.set(key, 1)
  expect(await clearCache()).toBe(caches.length)
  expect(storage.keys().sort()).toEqual([...chats, ...own].sort())
  chatCache.clearAll()
  expect(storage.keys().sort()).toEqual([...own].sort())
  expect(await clearCache()).toBe(0)
})

test('a phone that holds on to what it has stored is told of', async () => {
  storage.set('dict_cache_x', 1)
  const stuck = vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(() => {})
  await expect(clearCache()).rejects.toThrow('清除失败')
  stuck.mockRestore()
})
