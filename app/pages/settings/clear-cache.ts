import { removeUnneededFiles } from '../../shell/files'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'

/** Clearing the cache keeps all values whose storage key contains one of these texts. */
const KEPT_KEY_PARTS = [
  'access_token',
  'login_timestamp',
  'user_id',
  'user_info',
  'hasShowGuide',
  'dark_mode',
  'is_logged_in',
  'refresh_token',
  'user_privacy_consented',
  'token_expires_time',
  'darkMode',
  'user_points',
  'chat_list_cache_user_',
  'chat_list_last_sync_time_user_',
  'chat_list_cache_version',
  'chat_messages_',
  'chat_messages_index_user_',
  // The messages that the user has deleted. Without this list, they would appear again.
  'chat_cleared_messages',
  // Texts and photos of the user that the backend doesn't have yet.
  'form_draft_',
  'photo_uploads_',
  'publish_idea_draft',
  'publish_article_draft',
  'order_draft',
  // Alarms that the user has already seen. Without them, the alarms would be shown again.
  'messageQueue_',
  // The number of backups of the storage. If it were missing at the next start, the app would assume that data was
  // lost, and would restore everything from the backup.
  'storage_on_disk',
  // The accepted version of the privacy prompt, and the folder with the saved files.
  'privacy_prompt',
  'saved_files_path',
  // The code of the simulated WeChat account of this phone.
  'simulated_wechat_code',
]

/**
 * Deletes everything that a user has written, photographed and chatted on this phone, and clears the cache. Called
 * after the user has deleted the account. The data of other users stays, except for their lists of alarms. These don't
 * contain a user id, so they are deleted for everybody.
 */
export async function deleteUserData(id: string | number): Promise<void> {
  const userKeyPattern = new RegExp(`^(form_draft|photo_uploads)_${id}(_|$)|_user_${id}$|^messageQueue_`)
  // Drafts of posts contain the id of their user. Drafts from older versions of the app have none and are treated as
  // drafts of this user.
  const isPostDraftOfUser = (key: string) =>
    key.startsWith('publish_') && String(storage.get<{ userId?: unknown }>(key)?.userId || id) === String(id)
  storage
    .keys()
    .filter((key) => userKeyPattern.test(key) || isPostDraftOfUser(key))
    .forEach(storage.remove)
  await clearCache()
}

/** Clears the cache and returns the number of removed values. Rejects if they could not be removed. */
export async function clearCache(): Promise<number> {
  const caches = storage.keys().filter((key) => !KEPT_KEY_PARTS.some((part) => key.includes(part)))
  caches.forEach((key) => storage.remove(key))
  if (storage.keys().some((key) => caches.includes(key))) throw new Error('清除失败')
  const keptValues = JSON.stringify(storage.keys().map((key) => storage.get(key)))
  try {
    const bytes = await removeUnneededFiles((path) => keptValues.includes(path))
    log('log', 'pages/settings', `已清理缓存 ${(bytes / 1024 / 1024).toFixed(2)}MB`)
  } catch (error) {
    log('warn', 'pages/settings', '清理缓存文件失败:', error)
  }
  return caches.length
}
