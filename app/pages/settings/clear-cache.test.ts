import { expect, test, vi } from 'vitest'
import { useTextDraft } from '../../composables/useTextDraft'
import { chatCache } from '../../services/chat-cache'
import { releaseFile, saveFile } from '../../shell/files'
import { simulatedPhone } from '../../shell/simulated-phone'
import { storage } from '../../shell/storage'
import { clearCache, forgetUser } from './clear-cache'

const chats = ['chat_list_cache_user_1', 'chat_messages_7_user_2', 'chat_messages_index_user_anonymous']
const own = ['access_token', 'user_info', 'hasShowGuide', 'dark_mode', 'user_points', 'messageQueue_4']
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

test('what the backend does not have yet stays: typed texts, and photos with their files', async () => {
  simulatedPhone.savesFiles = true
  const keep = () => saveFile(URL.createObjectURL(new Blob(['photo'])))
  const [waiting, forgotten] = [await keep(), await keep()]
  storage.set('photo_uploads_1', [{ path: waiting }])
  useTextDraft(() => 'reply').value = '还没写完'

  await clearCache()
  const isThere = async (path: string) => !!(await window.caches.match(path))
  expect([await isThere(waiting), await isThere(forgotten)]).toEqual([true, false])
  expect([storage.get('photo_uploads_1'), useTextDraft(() => 'reply').value]).toEqual([[{ path: waiting }], '还没写完'])
  releaseFile(waiting)
})

test('the end of an account leaves nothing of its user here, and all of the others', async () => {
  const own = ['form_draft_1_pet_2', 'photo_uploads_1', 'chat_messages_7_user_1', 'unanswered_pet', 'messageQueue_4']
  const others = ['form_draft_2_pet_1', 'photo_uploads_12', 'chat_messages_1_user_2', 'dark_mode']
  for (const key of [...own, ...others]) storage.set(key, 1)
  storage.set('publish_idea_draft', { userId: 1 })
  storage.set('publish_idea_draft_2', { userId: 2 })
  others.push('publish_idea_draft_2')
  await forgetUser(1)
  expect(storage.keys().sort()).toEqual([...others].sort())
})

test('a phone that holds on to what it has stored is told of', async () => {
  storage.set('dict_cache_x', 1)
  const stuck = vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(() => {})
  await expect(clearCache()).rejects.toThrow('清除失败')
  stuck.mockRestore()
})
