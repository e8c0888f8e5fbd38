import { ref } from 'vue'
import { showToast, useAskUser } from '../shell/overlays'
import { removeLocalFile } from '../shell/files'
import { downloadFile } from '../shell/http'
import { saveToAlbum } from '../shell/media'
import { openAppSettings } from '../shell/permissions'

/**
 * Downloads pictures and saves them to the phone's album. The component `SavingProgress` shows the progress.
 * `getErrorText` converts the phone's error text into a text for the user. The error text is "" if the picture could
 * not be found.
 */
export function usePictureSaving(getErrorText = (_errMsg: string) => '保存失败', successText = '保存成功') {
  const askUser = useAskUser()
  /** In percent, or null while no picture is being saved. */
  const progress = ref<number | null>(null)

  async function savePictureToAlbum(url: string): Promise<void> {
    if (progress.value !== null) return
    progress.value = 0
    let path = ''
    try {
      const file = await downloadFile({ url }, (percent) => (progress.value = Math.floor(percent * 0.9)))
      if (!file.tempFilePath) throw new Error()
      path = file.tempFilePath
      await saveToAlbum(path)
      progress.value = 100
      showToast({ title: successText, icon: 'success' })
    } catch (error) {
      const { errMsg = '' } = error as { errMsg?: string }
      if (/auth|deny/.test(errMsg)) void offerAlbumSettings()
      else showToast({ title: getErrorText(errMsg) || '保存失败', duration: 3000 })
    } finally {
      progress.value = null
      // Deletes the file later, because the phone may still be reading it.
      setTimeout(removeLocalFile, 60_000, path)
    }
  }

  async function offerAlbumSettings() {
    const wantsSettings = await askUser({
      title: '需要相册权限',
      content: '请在设置中允许访问相册',
      icon: 'ri:settings-3-line',
      confirmText: '去设置',
    })
    if (wantsSettings) openAppSettings()
  }

  return { progress, save: savePictureToAlbum }
}
