import { onScopeDispose } from 'vue'
import { listScenes } from '../../data/devices/scene'
import { HOME_PAGE } from '../../first-pages'
import { RequestFailure } from '../../services/reply'
import { showLoading, showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { isConnected } from '../../shell/network'
import { reLaunch } from '../../shell/page-stack'

const LONGEST_PROBE = 5000
const UNTIL_HOME = 1500

/** Whether the service answers. Refusing somebody who is not signed in is an answer too. */
async function probe(): Promise<boolean> {
  try {
    const { code, success } = await listScenes('', 1)
    return code === 0 || success === true
  } catch (failure) {
    return failure instanceof RequestFailure && failure.statusCode === 401
  }
}

const probeInTime = () =>
  new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => {
      log('warn', 'pages/no-network', '服务器请求超时')
      resolve(false)
    }, LONGEST_PROBE)
    void probe().then((answers) => {
      clearTimeout(timer)
      resolve(answers)
    })
  })

/** Looks for the network, and goes to the home tab once it is back. */
export function useNetworkCheck() {
  let wayHome: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(wayHome))

  async function findOut(): Promise<string> {
    if (!isConnected()) return '设备未连接网络'
    return (await probeInTime()) ? '' : '网络仍然无法访问'
  }

  async function checkNetwork() {
    const endLoading = showLoading('检测中...')
    const trouble = await findOut().catch((error) => {
      log('error', 'pages/no-network', error)
      return '检测失败，请稍后重试'
    })
    endLoading()
    if (trouble) return showToast({ title: trouble, duration: 2000 })
    showToast({ title: '网络已恢复', icon: 'success', duration: UNTIL_HOME })
    wayHome = setTimeout(() => void reLaunch(HOME_PAGE), UNTIL_HOME)
  }

  return { checkNetwork }
}
