/*
 * Turns the bind data that the device has sent into a binding on the backend, in a fixed order:
 * the account first, the space only after the account has accepted. The two `try` functions report
 * success as a boolean and deal with errors themselves by asking or informing the user.
 * `bindDevice` records how far it got in the shared pairing state, which begins at 'nobody', and
 * then ends the flow.
 */
import { sendAndGetError } from '../../composables/send-or-show-error'
import { createConsumableRecords } from '../../data/devices/device-management'
import { BINDING } from '../../data/general/codes'
import { bindDeviceToAccount, type DeviceBindData } from '../../data/devices/new-device'
import { addObjectToSpace } from '../../data/spaces/space'
import { showLoading, useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import type { CancellationScope } from './cancellation-scope'
import type { Pairing } from './usePairing'

/**
 * Adds a device that has joined the Wi-Fi to the user's account, and then to a space if the page was opened from one.
 */
export function useDeviceBinding(pageScope: CancellationScope, pairing: Pairing, getTargetSpaceId: () => string) {
  const { state } = pairing
  const askUser = useAskUser()

  /**
   * Sends a request and returns an error message for the user, or null if it succeeds. Shows a loading indicator,
   * unless the user has left the page.
   */
  async function sendBindingRequestAndGetError(
    loadingText: string,
    refusedText: string,
    sendRequest: Parameters<typeof sendAndGetError>[0],
  ) {
    // Read once, when the request starts: leaving the page later doesn't keep `endLoading` from
    // closing the indicator.
    const endLoading = pageScope.isOver ? null : showLoading(loadingText)
    const errorMessage = await sendAndGetError(sendRequest, { failed: '服务器没有应答', refused: refusedText })
    endLoading?.()
    return errorMessage
  }

  async function tryBindToAccount(data: DeviceBindData): Promise<boolean> {
    const errorMessage = await sendBindingRequestAndGetError('正在绑定设备...', '设备绑定失败', () =>
      bindDeviceToAccount(data),
    )
    if (!errorMessage) {
      // Runs alongside the rest of the flow; its error is caught here because nothing awaits it.
      createConsumableRecords(data.deviceId, data.productId).catch((error) => log('warn', 'pages/add-device', error))
      return true
    }
    const shouldRetry = await askUser({
      title: '设备绑定失败',
      content: `设备已连接WiFi但绑定失败: ${errorMessage}\n\n设备ID: ${data.deviceId}\n\n是否重试绑定？`,
      theme: 'warning',
      confirmText: '重试',
      cancelText: '稍后绑定',
      maskClosable: false,
    })
    // Sends the same data again. If the user declines, the false travels back through all nested
    // calls and the space is never tried.
    return shouldRetry && tryBindToAccount(data)
  }

  async function tryBindToSpace(deviceId: string): Promise<boolean> {
    const errorMessage = await sendBindingRequestAndGetError('绑定中...', '绑定失败', () =>
      addObjectToSpace(getTargetSpaceId(), BINDING.DEVICE, deviceId),
    )
    if (!errorMessage) return true
    await askUser({
      title: '绑定失败',
      content: `设备已添加成功，但绑定到空间失败\n\n错误: ${errorMessage}\n\n请在宠物空间中手动绑定设备`,
      theme: 'warning',
      confirmText: '知道了',
      showCancel: false,
    })
    // Unlike the account, the space gets no retry: the dialog has one button, and its answer is
    // not used.
    return false
  }

  async function bindDevice() {
    const { deviceBindData } = state
    // Without bind data no request is sent, and `boundTo` keeps its value.
    if (deviceBindData && (await tryBindToAccount(deviceBindData))) {
      state.boundTo = 'account'
      // An empty space id ends the work at 'account'; with an id, 'space' replaces it only if the
      // second request succeeds.
      if (getTargetSpaceId() && (await tryBindToSpace(deviceBindData.deviceId))) state.boundTo = 'space'
    }
    // Reached on success, refusal and missing data alike, so `boundTo` is what tells the results
    // apart.
    state.stage = 'done'
  }

  return { bindDevice }
}
