import { ref } from 'vue'
import { showToast, useAsk } from '../shell/overlays'
import { releaseFile } from '../shell/files'
import { download } from '../shell/http'
import { saveToAlbum } from '../shell/media'
import { openAppSettings } from '../shell/permissions'

/**
 * Saves a picture's address to the phone's album. `SavingProgress` shows how far it is. `reasonOf` says what the
 * phone's own text for a failure means; "" when the picture is not there any more.
 */
export function usePictureSaving(reasonOf = (_errMsg: string) => '保存失败', saved = '保存成功') {
  const ask = useAsk()
  /** Percent; null while nothing is being saved. */
  const progress = ref<number | null>(null)

  async function save(url: string): Promise<void> {
    if (progress.value !== null) return
    progress.value = 0
    let path = ''
    try {
      const file = await download({ url }, (percent) => (progress.value = Math.floor(percent * 0.9)))
      if (!file.tempFilePath) throw new Error()
      path = file.tempFilePath
      await saveToAlbum(path)
      progress.value = 100
      showToast({ title: saved, icon: 'success' })
    } catch (failure) {
      const { errMsg = '' } = failure as { errMsg?: string }
      if (/auth|deny/.test(errMsg)) void explainPermission()
      else showToast({ title: reasonOf(errMsg) || '保存失败', duration: 3000 })
    } finally {
      progress.value = null
      // The phone may still be reading the file.
      setTimeout(releaseFile, 60_000, path)
    }
  }

  async function explainPermission() {
    const isWilling = await ask({
      title: '需要相册权限',
      content: '请在设置中允许访问相册',
      icon: 'ri:settings-3-line',
      confirmText: '去设置',
    })
    if (isWilling) openAppSettings()
  }

  return { progress, save }
}
