import { hasDeviceJoinedNetwork, parseBindData, saveWifiCredentials } from '../../data/devices/new-device'
import { $staticUrl } from '../../services/environment'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { keepAppRunning, type ProvisionPlugin } from '../../shell/provisioning'
import type { Connection } from './useConnection'
import type { Pairing } from './usePairing'
import { SHORTEST_PASSWORD } from './useWifiChoice'

const IDENTITY_LIMIT = 30_000
const JOINING_LIMIT = 60_000
/** After a return from the background. */
const REST_LIMIT = 40_000
/** The last step is seen to be done before something else takes the screen. */
const UNTIL_BINDING = 800
const UNTIL_FIRST_QUESTION = 1500
const BETWEEN_QUESTIONS = 3000
const MOST_QUESTIONS = 10

const NO_CHANNEL = '设备连接异常，无法建立安全通道'
const LOST = '设备连接已断开\n请重新测试配网'
const TIMEOUT = 'WiFi配网超时\n请检查密码是否正确，并确保设备靠近路由器'

/**
 * Hands the device the network's name and password and follows it until it is in; then `onJoined` runs, once. A device
 * that is in only after the time was up still counts, as long as the user has not turned to something else.
 */
export function useProvisioning(
  plugin: ProvisionPlugin | null,
  pairing: Pairing,
  connection: Connection,
  onJoined: () => void,
) {
  const { state } = pairing
  /** One network with one password; the next try ends it. */
  let current = pairing.life.begin()
  let cancelLimit = () => {}
  let stopKeepAlive = () => {}
  let questions = current.begin()
  let isAway = false

  function beginTry() {
    current.end()
    current = pairing.life.begin()
    state.stage = 'provisioning'
    state.provisionStep = 0
  }

  /** What passes in the background does not count. */
  function limit(milliseconds: number) {
    cancelLimit()
    if (!isAway) cancelLimit = current.after(milliseconds, () => fail(TIMEOUT, 'timeout'))
  }

  function fail(reason: string, type: 'disconnect' | 'timeout') {
    cancelLimit()
    stopKeepAlive()
    if (type === 'disconnect') current.end()
    Object.assign(state, {
      stage: 'failed',
      provisionFailedReason: reason,
      provisionFailedType: type,
      wifiPassword: '',
    })
  }

  function startProvision() {
    beginTry()
    // Another device may have left its own.
    state.deviceBindData = null
    const failed = () => fail(NO_CHANNEL, 'disconnect')
    connection.whenOpen(current.hear(askIdentity), current.hear(failed))

    function askIdentity() {
      const cancel = current.after(IDENTITY_LIMIT, failed)
      const data = JSON.stringify({ user_id: 'xxxx', timestamp: Math.floor(Date.now() / 1000), prod: true })
      plugin!.sendDataToCustomEndPoint(
        { path: 'bind_info', data },
        current.hear(({ opt, returnData }) => {
          if (opt !== 'onSuccess' && opt !== 'onFailure') return
          cancel()
          if (opt === 'onFailure') return failed()
          state.deviceBindData = parseBindData(returnData)
          doProvision()
        }),
      )
    }
  }

  function doProvision() {
    beginTry()
    const mine = current
    const credentials = { ssid: state.wifiName, password: state.wifiPassword }
    stopKeepAlive = keepAppRunning($staticUrl('/static/mp3/wus.mp3'))
    mine.atEnd(stopKeepAlive)
    limit(JOINING_LIMIT)

    joined = mine.hear(() => {
      mine.end()
      state.stage = 'provisioning'
      state.provisionStep = 3
      void saveWifiCredentials(credentials)
      // Also when the user has left: the device is in the network and should be theirs.
      setTimeout(onJoined, UNTIL_BINDING)
    })

    plugin!.provision(
      credentials,
      mine.hear(({ opt }) => {
        log('log', 'pages/add-device', '配网事件', opt)
        if (opt === 'wifiConfigSent') state.provisionStep = 1
        if (opt === 'wifiConfigApplied') state.provisionStep = 2
        if (opt === 'deviceProvisioningSuccess') joined()
        if (opt === 'createSessionFailed') fail(LOST, 'disconnect')
        if (REFUSALS.includes(opt)) askAgain()
      }),
    )
  }
  let joined = () => {}

  function askAgain() {
    current.end()
    Object.assign(state, { stage: 'retry', provisionStep: 0, wifiPassword: '' })
  }

  function quickRetryConfirm() {
    if (state.wifiPassword.length < SHORTEST_PASSWORD)
      return showToast({ title: 'WiFi密码至少需要8位', duration: 2000 })
    beginTry()
    connection.whenOpen(
      current.hear(doProvision),
      current.hear(() => fail(LOST, 'disconnect')),
    )
  }

  // ---- While the app is in the background --------------------------------------------------------------------------

  function pause() {
    isAway = true
    cancelLimit()
    questions.end()
  }

  function resume() {
    isAway = false
    if (state.stage !== 'provisioning' || current.isOver) return
    if (!state.deviceBindData?.deviceId) return limit(REST_LIMIT)
    questions = current.begin()
    questions.after(UNTIL_FIRST_QUESTION, () => void findOut(state.deviceBindData!.deviceId, MOST_QUESTIONS))
  }

  /** The plugin may have told of the end while nobody could hear it. The backend knows, too. */
  async function findOut(deviceId: string, left: number) {
    const mine = questions
    const isIn = await hasDeviceJoinedNetwork(deviceId)
    if (mine.isOver) return
    if (isIn) joined()
    else if (left > 1) mine.after(BETWEEN_QUESTIONS, () => void findOut(deviceId, left - 1))
    else limit(REST_LIMIT)
  }

  return { startProvision, quickRetryConfirm, pause, resume }
}

/** The device could not get into the network: most often the password is wrong. */
const REFUSALS = ['wifiConfigFailed', 'wifiConfigApplyFailed', 'provisioningFailedFromDevice', 'onProvisioningFailed']
