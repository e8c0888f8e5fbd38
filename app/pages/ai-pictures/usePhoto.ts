import { ref } from 'vue'
import { chooseImages } from '../../services/media-choice'
import { getErrorMessage } from '../../services/reply'
import { buildDraftKey } from '../../services/session'
import { saveChosenFile, releaseFile, findCurrentPath } from '../../shell/files'
import { showToast } from '../../shell/overlays'
import { storage } from '../../shell/storage'

/**
 * The photo from which a picture is made. With the name of a draft the phone keeps it until `forget`, past a way back
 * or the end of the app.
 */
export function usePhoto(draft?: string) {
  const key = draft && buildDraftKey(draft)
  const kept = (key && storage.get<string>(key)) || ''
  /** Its path on the phone; empty while there is none. */
  const uploadedImage = ref(kept)

  function put(path: string) {
    releaseFile(uploadedImage.value)
    uploadedImage.value = path
    if (!key) return
    if (path) storage.trySet(key, path)
    else storage.remove(key)
  }

  const forget = () => put('')
  if (kept) void findCurrentPath(kept).then((now) => now === kept || uploadedImage.value !== kept || put(now))

  /** True when there is another one. */
  async function chooseImage(): Promise<boolean> {
    try {
      const [path] = await chooseImages()
      put(key ? await saveChosenFile(path) : path)
      return true
    } catch (failure) {
      const reason = getErrorMessage(failure, '选择图片失败，请重试')
      // The picker has said it already.
      if (!reason.includes('权限')) showToast({ title: reason })
      return false
    }
  }

  return { uploadedImage, chooseImage, forget }
}
export type Photo = ReturnType<typeof usePhoto>
