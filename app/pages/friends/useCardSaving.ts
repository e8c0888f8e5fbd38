import { saveToAlbum } from '../../shell/media'
import { showLoading, showToast, useAskUser } from '../../shell/overlays'
import { getAuthorizationSettings, openAppSettings } from '../../shell/permissions'

const isAlbumAccessDenied = () => ['denied', false].includes(getAuthorizationSettings().albumAuthorized ?? '')

/**
 * Returns a function that saves the friend card in the phone's album. If the user has denied access to the album, it
 * offers to open the phone's settings.
 */
export function useCardSaving() {
  const askUser = useAskUser()
  const askForAlbumPermission = (reason: string) =>
    askUser({ title: '需要相册权限', content: reason, confirmText: '去设置' })

  async function showSaveError(errMsg: string) {
    if (errMsg.includes('auth')) {
      if (await askForAlbumPermission('保存图片需要访问您的相册权限')) await openAppSettings()
    } else if (errMsg.includes('cancel')) showToast({ title: '已取消保存' })
    else if (errMsg) await askUser({ title: '保存失败', content: errMsg, showCancel: false })
    else showToast({ title: '保存失败，请重试' })
  }

  return async function saveCard(path: string) {
    if (isAlbumAccessDenied()) {
      if (!(await askForAlbumPermission('保存图片需要访问您的相册，请在设置中开启权限'))) return
      await openAppSettings()
      if (isAlbumAccessDenied()) return
    }
    const endLoading = showLoading('保存中...')
    const error = await saveToAlbum(path).then(
      () => null,
      (reason: { errMsg?: string }) => reason,
    )
    endLoading()
    if (error) await showSaveError(error.errMsg ?? '')
    else showToast({ title: '已保存到相册', icon: 'success' })
  }
}
