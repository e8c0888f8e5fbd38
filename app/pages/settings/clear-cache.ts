import { removeUnneededFiles } from '../../shell/files'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'

/** A key that holds one of these, at whatever place, is no cache. */
const KEPT = [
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
  // What the user has cleared out of chats would come back.
  'chat_cleared_messages',
  // What the user has written or photographed and the backend does not have yet.
  'form_draft_',
  'photo_uploads_',
  'publish_idea_draft',
  'publish_article_draft',
  'order_draft',
  // Alarms that have popped up would do so again.
  'messageQueue_',
  // Without its count, the next start could take an older storage for the newer one.
  'storage_on_disk',
  // What a package knows of its phone.
  'privacy_prompt',
  'saved_files_path',
  // Whose phone this is, as WeChat knows it.
  'simulated_wechat_code',
]

/**
 * For an account that no longer exists: with the caches goes what its user has written, photographed and chatted here.
 * Others who use this phone keep theirs.
 */
export async function forgetUser(id: string | number): Promise<void> {
  const isOwn = new RegExp(`^(form_draft|photo_uploads)_${id}(_|$)|_user_${id}$|^messageQueue_`)
  // Drafts of posts say whose they are; those of an earlier version belong to whoever is there.
  const isOwnPost = (key: string) =>
    key.startsWith('publish_') && String(storage.get<{ userId?: unknown }>(key)?.userId || id) === String(id)
  storage
    .keys()
    .filter((key) => isOwn.test(key) || isOwnPost(key))
    .forEach(storage.remove)
  await clearCache()
}

/** Answers how many stored values went; fails when the phone holds on to them. */
export async function clearCache(): Promise<number> {
  const caches = storage.keys().filter((key) => !KEPT.some((part) => key.includes(part)))
  caches.forEach((key) => storage.remove(key))
  if (storage.keys().some((key) => caches.includes(key))) throw new Error('清除失败')
  const kept = JSON.stringify(storage.keys().map((key) => storage.get(key)))
  try {
    const bytes = await removeUnneededFiles((path) => kept.includes(path))
    log('log', 'pages/settings', `已清理缓存 ${(bytes / 1024 / 1024).toFixed(2)}MB`)
  } catch (error) {
    log('warn', 'pages/settings', '清理缓存文件失败:', error)
  }
  return caches.length
}
