import { countDevices } from '../../data/devices/device'
import { globalDataStore } from '../../services/counters'
import { hasSucceeded } from '../../services/reply'
import { patchUserInfo } from '../../services/session'
import { log } from '../../shell/log'

/** Loads the number of the user's devices. If that fails, the old number stays. */
export async function refreshDeviceCount(): Promise<void> {
  try {
    const reply = await countDevices()
    if (!hasSucceeded(reply) || !reply.data) return
    const deviceCount = reply.data.total || 0
    globalDataStore.updateData({ deviceCount })
    patchUserInfo({ deviceCount })
  } catch (error) {
    log('warn', 'pages/mine', '获取设备数量失败:', error)
  }
}
