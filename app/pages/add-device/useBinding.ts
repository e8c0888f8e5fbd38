/*
 * Sends the bind data held in the shared pairing state to the user's account and, once that has
 * worked and a space id is given, adds the device to that space. Both requests go through
 * `troubleBehind`, whose result is an error text, or a falsy value on success. The outcome is left
 * in `state.boundTo`, and `bindDevice` moves the stage to 'done' whether the binding worked or
 * not.
 */
import { sendAndGetError } from '../../composables/send-or-show-error'
import { createConsumableRecords } from '../../data/devices/device-management'
import { BINDING } from '../../data/general/codes'
import { bindDeviceToAccount, type DeviceBindData } from '../../data/devices/new-device'
import { bindToSpace } from '../../data/spaces/space'
import { showLoading, useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import type { Life } from './life'
import type { Pairing } from './usePairing'

/** Makes a device that is in the network the user's own and, where one was given, takes it into a space. */
export function useBinding(page: Life, pairing: Pairing, targetSpaceId: () => string) {
  const { state } = pairing
  const askUser = useAskUser()

  /** Why it did not work; the user has only to wait, and those who have left the page not even that. */
  async function troubleBehind(title: string, refused: string, call: Parameters<typeof sendAndGetError>[0]) {
    // Without a page there is no loading indicator, but the request is still sent; `endLoading` is
    // then null and the optional call below does nothing.
    const endLoading = page.isOver ? null : showLoading(title)
    const trouble = await sendAndGetError(call, { failed: '服务器没有应答', refused })
    endLoading?.()
    return trouble
  }

  async function isBoundToAccount(data: DeviceBindData): Promise<boolean> {
    const trouble = await troubleBehind('正在绑定设备...', '设备绑定失败', () => bindDeviceToAccount(data))
    if (!trouble) {
      // Not awaited: the device is bound by now, so a failure here is only logged and the result
      // stays true.
      createConsumableRecords(data.deviceId, data.productId).catch((error) => log('warn', 'pages/add-device', error))
      return true
    }
    const wantsAgain = await askUser({
      title: '设备绑定失败',
      content: `设备已连接WiFi但绑定失败: ${trouble}\n\n设备ID: ${data.deviceId}\n\n是否重试绑定？`,
      theme: 'warning',
      confirmText: '重试',
      cancelText: '稍后绑定',
      maskClosable: false,
    })
    // Each retry is a nested call, so the user can go on until a request succeeds or they decline.
    return wantsAgain && isBoundToAccount(data)
  }

  async function isBoundToSpace(deviceId: string): Promise<boolean> {
    const trouble = await troubleBehind('绑定中...', '绑定失败', () =>
      bindToSpace(targetSpaceId(), BINDING.DEVICE, deviceId),
    )
    if (!trouble) return true
    await askUser({
      title: '绑定失败',
      content: `设备已添加成功，但绑定到空间失败\n\n错误: ${trouble}\n\n请在宠物空间中手动绑定设备`,
      theme: 'warning',
      confirmText: '知道了',
      showCancel: false,
    })
    return false
  }

  async function bindDevice() {
    const { deviceBindData } = state
    if (deviceBindData && (await isBoundToAccount(deviceBindData))) {
      // Set before the space is tried, so that a refused space leaves 'account' rather than
      // 'nobody'.
      state.boundTo = 'account'
      if (targetSpaceId() && (await isBoundToSpace(deviceBindData.deviceId))) state.boundTo = 'space'
    }
    state.stage = 'done'
  }

  return { bindDevice }
}
