import { onScopeDispose } from 'vue'
import { listScenes } from '../../data/devices/scene'
import { HOME_PAGE } from '../../first-pages'
import { RequestFailure } from '../../services/reply'
import { showLoading, showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { isConnected } from '../../shell/network'
import { reLaunch } from '../../shell/page-stack'

const PROBE_TIMEOUT_MS = 5000
const HOME_DELAY_MS = 1500

/** Whether the backend replies. A 401 counts as a reply too, because the user may not be signed in. */
async function isBackendReachable(): Promise<boolean> {
  try {
    const { code, success } = await listScenes('', 1)
    return code === 0 || success === true
  } catch (error) {
    return error instanceof RequestFailure && error.statusCode === 401
  }
}

const isBackendReachableInTime = () =>
  new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => {
      log('warn', 'pages/no-network', '服务器请求超时')
      resolve(false)
    }, PROBE_TIMEOUT_MS)
    void isBackendReachable().then((isReachable) => {
      clearTimeout(timer)
      resolve(isReachable)
    })
  })

/** Checks the network when the user asks for it. If it works again, opens the home page. */
export function useNetworkCheck() {
  let homeTimer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(homeTimer))

  async function getNetworkError(): Promise<string> {
    if (!isConnected()) return '设备未连接网络'
    return (await isBackendReachableInTime()) ? '' : '网络仍然无法访问'
  }

  async function checkNetwork() {
    const endLoading = showLoading('检测中...')
    const errorMessage = await getNetworkError().catch((error) => {
      log('error', 'pages/no-network', error)
      return '检测失败，请稍后重试'
    })
    endLoading()
    if (errorMessage) return showToast({ title: errorMessage, duration: 2000 })
    showToast({ title: '网络已恢复', icon: 'success', duration: HOME_DELAY_MS })
    homeTimer = setTimeout(() => void reLaunch(HOME_PAGE), HOME_DELAY_MS)
  }

  return { checkNetwork }
}
