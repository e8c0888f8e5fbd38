import { countDevices } from '../../data/devices/device'
import { globalDataStore } from '../../services/counters'
import { hasSucceeded } from '../../services/reply'
import { patchUserInfo } from '../../services/session'
import { log } from '../../shell/log'

/** Asks how many devices the user has; the number stays as it is when that fails. */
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
