import { expect, test, vi } from 'vitest'
import { useTextDraft } from '../../composables/useTextDraft'
import { chatCache } from '../../services/chat-cache'
import { removeLocalFile, saveFile } from '../../shell/files'
import { simulatedPhone } from '../../shell/simulated-phone'
import { storage } from '../../shell/storage'
import { clearCache, deleteUserData } from './clear-cache'

const chatKeys = ['chat_list_cache_user_1', 'chat_messages_7_user_2', 'chat_messages_index_user_anonymous']
const ownKeys = ['access_token', 'user_info', 'hasShowGuide', 'dark_mode', 'user_points', 'messageQueue_4']
const cacheKeys = ['dict_cache_x', 'saved_credentials', 'selectedCoupon', 'UNI_PUSH_CLIENT_ID']

test('clears the cache but keeps settings, sign-in and chats, and clears the chats of all users', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  for (const key of [...chatKeys, ...ownKeys, ...cacheKeys]) storage.set(key, 1)
  expect(await clearCache()).toBe(cacheKeys.length)
  expect(storage.keys().sort()).toEqual([...chatKeys, ...ownKeys].sort())
  chatCache.clearAll()
  expect(storage.keys().sort()).toEqual([...ownKeys].sort())
  expect(await clearCache()).toBe(0)
})

test('keeps texts and photos that the backend does not have yet', async () => {
  simulatedPhone.savesFiles = true
  const savePhoto = () => saveFile(URL.createObjectURL(new Blob(['photo'])))
  const [pendingPhoto, unusedPhoto] = [await savePhoto(), await savePhoto()]
  storage.set('photo_uploads_1', [{ path: pendingPhoto }])
  useTextDraft(() => 'reply').value = '还没写完'

  await clearCache()
  const exists = async (path: string) => !!(await window.caches.match(path))
  expect([await exists(pendingPhoto), await exists(unusedPhoto)]).toEqual([true, false])
  expect([storage.get('photo_uploads_1'), useTextDraft(() => 'reply').value]).toEqual([
    [{ path: pendingPhoto }],
    '还没写完',
  ])
  removeLocalFile(pendingPhoto)
})

test('deletes all data of a user, and nothing of other users', async () => {
  const ownKeys = [
    'form_draft_1_pet_2',
    'photo_uploads_1',
    'chat_messages_7_user_1',
    'unanswered_pet',
    'messageQueue_4',
  ]
  const otherKeys = ['form_draft_2_pet_1', 'photo_uploads_12', 'chat_messages_1_user_2', 'dark_mode']
  for (const key of [...ownKeys, ...otherKeys]) storage.set(key, 1)
  storage.set('publish_idea_draft', { userId: 1 })
  storage.set('publish_idea_draft_2', { userId: 2 })
  otherKeys.push('publish_idea_draft_2')
  await deleteUserData(1)
  expect(storage.keys().sort()).toEqual([...otherKeys].sort())
})

test('rejects if the stored values could not be removed', async () => {
  storage.set('dict_cache_x', 1)
  const removeItem = vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(() => {})
  await expect(clearCache()).rejects.toThrow('清除失败')
  removeItem.mockRestore()
})
