import { saveToAlbum } from '../../shell/media'
import { showLoading, showToast, useAskUser } from '../../shell/overlays'
import { getAuthorizationSettings, openAppSettings } from '../../shell/permissions'

const isRefused = () => ['denied', false].includes(getAuthorizationSettings().albumAuthorized ?? '')

/** Puts the friend card into the phone's album. Whoever has forbidden that is led to the settings, and back. */
export function useCardSaving() {
  const askUser = useAskUser()
  const askForAlbum = (content: string) => askUser({ title: '需要相册权限', content, confirmText: '去设置' })

  async function explain(errMsg: string) {
    if (errMsg.includes('auth')) {
      if (await askForAlbum('保存图片需要访问您的相册权限')) await openAppSettings()
    } else if (errMsg.includes('cancel')) showToast({ title: '已取消保存' })
    else if (errMsg) await askUser({ title: '保存失败', content: errMsg, showCancel: false })
    else showToast({ title: '保存失败，请重试' })
  }

  return async function save(path: string) {
    if (isRefused()) {
      if (!(await askForAlbum('保存图片需要访问您的相册，请在设置中开启权限'))) return
      await openAppSettings()
      if (isRefused()) return
    }
    const endLoading = showLoading('保存中...')
    const failure = await saveToAlbum(path).then(
      () => null,
      (reason: { errMsg?: string }) => reason,
    )
    endLoading()
    if (failure) await explain(failure.errMsg ?? '')
    else showToast({ title: '已保存到相册', icon: 'success' })
  }
}
