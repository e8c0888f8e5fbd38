import { listVersions, findPlatformCode, findStoreLink, type AppVersion } from '../../data/users/app-version'
import { getAppPkg, getAppVersionCode } from '../../services/environment'
import { hasSucceeded } from '../../services/reply'
import { oneAtATime } from '../../services/one-at-a-time'
import { showLoadingToast, showToast, useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import { openInBrowser, openAppLink, systemInfo } from '../../shell/system'

/** Returns `checkUpdate()`, which looks for a newer version of the app and offers to open its download page. */
export function useUpdateCheck() {
  const askUser = useAskUser()

  /** Returns the newest published version, or undefined if it is already installed. */
  async function findNewerVersion(packageName: string, platformCode: number): Promise<AppVersion | undefined> {
    const currentVersionCode = getAppVersionCode()
    const reply = await listVersions({ packageName, type: platformCode, currentVersionCode })
    if (!hasSucceeded(reply)) throw reply
    const newest = Array.isArray(reply.data) ? reply.data[0] : undefined
    return Number(newest?.versionCode) > currentVersionCode ? newest : undefined
  }

  async function openDownloadPage({ packageName, downloadUrl }: AppVersion) {
    const { platform } = systemInfo()
    const link = findStoreLink(platform, packageName || getAppPkg()!)
    const hasOpened = link ? await openAppLink(link) : !downloadUrl || openInBrowser(downloadUrl)
    if (!hasOpened) showToast({ title: '自动更新失败请手动打开应用市场更新', duration: 2500 })
  }

  const { run: checkUpdate } = oneAtATime(async () => {
    const { platform, osName } = systemInfo()
    const platformCode = findPlatformCode(osName === 'harmonyos' ? osName : platform)
    const packageName = getAppPkg()
    if (!platformCode || !packageName) return showToast({ title: '该环境无需更新', icon: 'success' })

    const endLoading = showLoadingToast('检查中...')
    try {
      const newerVersion = await findNewerVersion(packageName, platformCode)
      if (!newerVersion) return showToast({ title: '已是最新版本', icon: 'success' })
      endLoading()
      const isWanted = await askUser({
        title: `发现新版本 ${newerVersion.versionName}`,
        content: newerVersion.updateDesc || '有新版本可用，建议立即更新以获得最佳体验',
        icon: 'ri:download-2-line',
        confirmText: '立即更新',
        cancelText: '暂不更新',
        maskClosable: false,
      })
      if (isWanted) await openDownloadPage(newerVersion)
    } catch (error) {
      log('warn', 'pages/settings', '检查更新失败:', error)
      showToast({ title: '检查更新失败，请重试' })
    }
  })

  return { checkUpdate }
}
