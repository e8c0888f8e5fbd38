import { sendAndGetError } from '../../composables/send-or-show-error'
import {
  findFirmwareUpdate,
  startFirmwareUpdate,
  type FirmwareUpdate,
  type ListedDevice,
} from '../../data/devices/device-management'
import { hasSucceeded } from '../../services/reply'
import { showLoading, showToast, useAskUser } from '../../shell/overlays'

/** Updates the firmware of devices. */
export function useFirmwareUpdate() {
  const askUser = useAskUser()

  /** Checks whether there is new firmware for a device, and offers to install it. */
  async function checkUpdate(device: ListedDevice) {
    if (!device.id || !device.productId) return showToast({ title: '设备信息不完整' })
    let update: FirmwareUpdate | undefined
    const endLoading = showLoading('检查更新中...')
    const errorMessage = await sendAndGetError(
      async () => {
        const reply = await findFirmwareUpdate(device)
        update = reply.data
        return hasSucceeded(reply) && !update ? {} : reply
      },
      { failed: '检查更新失败，请稍后重试', refused: '检查更新失败' },
    )
    endLoading()
    if (errorMessage !== null) return showToast({ title: errorMessage, duration: 2500 })
    const { taskId, versionCode } = update!
    if (taskId && versionCode) await confirmUpgrade(device.id, taskId, versionCode)
    else showToast({ title: '当前已是最新版本', duration: 2500 })
  }

  /** Asks the user whether to install the new firmware, and starts the update if they agree. */
  async function confirmUpgrade(deviceId: string, taskId: string, versionCode: string) {
    const isStarted = await askUser({
      title: '发现新版本',
      content: `检测到固件版本 ${versionCode}，是否立即升级？`,
      icon: 'ri:refresh-line',
      confirmText: '立即升级',
      cancelText: '稍后再说',
      onConfirm: () => startFirmwareUpdate(deviceId, taskId),
      failed: '升级启动失败，请稍后重试',
      refused: '升级确认失败',
    })
    if (!isStarted) return
    await askUser({
      title: '升级已启动',
      content: '设备固件升级任务已下发，请耐心等待设备完成升级。升级过程中设备可能会重启。',
      icon: 'ri:check-line',
      confirmText: '知道了',
      showCancel: false,
    })
  }

  return { checkUpdate }
}
