import { ref } from 'vue'
import { chooseImages } from '../../services/media-choice'
import { getErrorMessage } from '../../services/reply'
import { buildDraftKey } from '../../services/session'
import { saveChosenFile, removeLocalFile, findCurrentFilePath } from '../../shell/files'
import { showToast } from '../../shell/overlays'
import { storage } from '../../shell/storage'

/**
 * The photo from which the AI makes a picture. With a `storageName`, the phone keeps the photo until `clearPhoto()` is
 * called, even if the user leaves the page or closes the app.
 */
export function useChosenPhoto(storageName?: string) {
  const key = storageName && buildDraftKey(storageName)
  const savedPath = (key && storage.get<string>(key)) || ''
  /** Path of the photo on the phone, or "". */
  const uploadedImage = ref(savedPath)

  function setPhoto(path: string) {
    removeLocalFile(uploadedImage.value)
    uploadedImage.value = path
    if (!key) return
    if (path) storage.trySet(key, path)
    else storage.remove(key)
  }

  const clearPhoto = () => setPhoto('')
  if (savedPath)
    void findCurrentFilePath(savedPath).then(
      (currentPath) => currentPath === savedPath || uploadedImage.value !== savedPath || setPhoto(currentPath),
    )

  /** Lets the user choose a photo. Resolves to true if they have chosen one. */
  async function chooseImage(): Promise<boolean> {
    try {
      const [path] = await chooseImages()
      setPhoto(key ? await saveChosenFile(path) : path)
      return true
    } catch (error) {
      const reason = getErrorMessage(error, '选择图片失败，请重试')
      // `chooseImages()` has already told the user about a missing permission.
      if (!reason.includes('权限')) showToast({ title: reason })
      return false
    }
  }

  return { uploadedImage, chooseImage, clearPhoto }
}
export type Photo = ReturnType<typeof useChosenPhoto>
