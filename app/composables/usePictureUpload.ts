import { computed, ref, type Ref } from 'vue'
import { $staticUrl } from '../services/environment'
import { chooseImages, askForMediaSource } from '../services/media-choice'
import { getErrorMessage } from '../services/reply'
import { getUploadedUrl, findCurrentPaths, uploadFileOnce } from '../services/uploaded-files'
import { showToast } from '../shell/overlays'
import { saveChosenFile, removeLocalFile } from '../shell/files'
import { getErrorOrOfflineMessage } from './send-or-show-error'

/**
 * Lets the user choose a picture for a record, such as the photo of a pet. The picture is shown immediately and
 * uploaded in the background. `url` is its URL at the backend, `path` its path on the phone. Store `path` in the
 * form's draft, so that the picture is not lost when the user leaves the page. `PictureField` shows the picture.
 */
export function usePictureUpload(url: Ref<string>, directory: string, path = ref('')) {
  const isSending = ref(false)
  const needsUpload = () => !!path.value && !getUploadedUrl(path.value)
  let runningUpload = Promise.resolve()

  async function upload(picturePath: string) {
    isSending.value = true
    try {
      const uploadedUrl = await uploadFileOnce(picturePath, directory)
      // The user may have chosen another picture in the meantime.
      if (path.value !== picturePath) return
      url.value = uploadedUrl
      showToast({ title: '上传成功', icon: 'success' })
    } catch (error) {
      if (path.value === picturePath) showToast({ title: getErrorOrOfflineMessage(error, '上传失败'), duration: 2000 })
    } finally {
      if (!path.value || path.value === picturePath) isSending.value = false
      if (path.value !== picturePath) removeLocalFile(picturePath)
    }
  }
  const uploadCurrentPicture = () => (runningUpload = upload(path.value))

  async function choosePicture() {
    const source = await askForMediaSource()
    if (!source) return
    try {
      const [chosenPath] = await chooseImages({ sourceType: [source] })
      const savedPath = await saveChosenFile(chosenPath)
      if (!isSending.value) removeLocalFile(path.value)
      path.value = savedPath
    } catch (error) {
      return showToast({ title: getErrorMessage(error, '选择图片失败'), duration: 2000 })
    }
    void uploadCurrentPicture()
  }

  /** Finds the picture of a form that was filled in earlier, and uploads it if necessary. */
  async function restoreDraftPicture() {
    const getCurrentPath = await findCurrentPaths([path.value])
    path.value = getCurrentPath(path.value)
    if (needsUpload()) await upload(path.value)
  }
  if (path.value) runningUpload = restoreDraftPicture()

  /**
   * Waits for the upload, and tries again if it has failed. Returns whether the record can be saved, because the
   * picture is uploaded or there is none.
   */
  async function finishUpload(): Promise<boolean> {
    await runningUpload
    if (needsUpload()) await uploadCurrentPicture()
    if (path.value) url.value = getUploadedUrl(path.value) || url.value
    return !needsUpload()
  }

  return {
    shownUrl: computed(() => path.value || $staticUrl(url.value)),
    needsUpload: computed(needsUpload),
    isSending,
    choosePicture,
    uploadPicture: uploadCurrentPicture,
    finishUpload,
  }
}

/** Text for the user after a new pet was saved without its photo, because the upload has failed. */
export const PICTURE_MISSING = '\n照片没有传上去，请在"编辑"里再添加一次。'
export type PictureUpload = ReturnType<typeof usePictureUpload>
