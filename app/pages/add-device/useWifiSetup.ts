import { hasDeviceJoinedNetwork, parseBindData, saveWifiCredentials } from '../../data/devices/new-device'
import { $staticUrl } from '../../services/environment'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { keepAppRunning, type ProvisionPlugin } from '../../shell/provisioning'
import type { BluetoothConnection } from './useBluetoothConnection'
import type { Pairing } from './usePairing'
import { MIN_PASSWORD_LENGTH } from './useWifiChoice'

const IDENTITY_TIMEOUT_MS = 30_000
const JOIN_TIMEOUT_MS = 60_000
/** Timeout for joining the network after the app returns from the background. */
const RESUMED_JOIN_TIMEOUT_MS = 40_000
/** Delay before the next view opens, so that the user can see that the last step is completed. */
const BINDING_DELAY_MS = 800
const FIRST_CHECK_DELAY_MS = 1500
const CHECK_INTERVAL_MS = 3000
const MAX_CHECKS = 10

const NO_CONNECTION_TEXT = '设备连接异常，无法建立安全通道'
const CONNECTION_LOST_TEXT = '设备连接已断开\n请重新测试配网'
const TIMEOUT_TEXT = 'WiFi配网超时\n请检查密码是否正确，并确保设备靠近路由器'

/**
 * Sends the name and password of a Wi-Fi network to a device and waits until it has joined. Then calls `onJoined` once.
 * It is also called if the device joins after the timeout, unless the user has continued with something else.
 */
export function useWifiSetup(
  plugin: ProvisionPlugin | null,
  pairing: Pairing,
  connection: BluetoothConnection,
  onJoined: () => void,
) {
  const { state } = pairing
  /** Scope of one attempt with one network and one password. It ends when the next attempt starts. */
  let currentAttempt = pairing.scope.createChild()
  let cancelTimeout = () => {}
  let stopKeepAlive = () => {}
  let checkScope = currentAttempt.createChild()
  let isInBackground = false

  function startWifiAttempt() {
    currentAttempt.end()
    currentAttempt = pairing.scope.createChild()
    state.stage = 'provisioning'
    state.provisionStep = 0
  }

  /**
   * Starts the timeout for joining the network again. In the background there is no timeout, because the app may be
   * paused.
   */
  function restartTimeout(milliseconds: number) {
    cancelTimeout()
    if (!isInBackground)
      cancelTimeout = currentAttempt.runAfter(milliseconds, () => showFailure(TIMEOUT_TEXT, 'timeout'))
  }

  function showFailure(reason: string, type: 'disconnect' | 'timeout') {
    cancelTimeout()
    stopKeepAlive()
    if (type === 'disconnect') currentAttempt.end()
    Object.assign(state, {
      stage: 'failed',
      provisionFailedReason: reason,
      provisionFailedType: type,
      wifiPassword: '',
    })
  }

  function startProvision() {
    startWifiAttempt()
    // Removes the data of an earlier attempt, because the device sends it again.
    state.deviceBindData = null
    const showConnectionFailure = () => showFailure(NO_CONNECTION_TEXT, 'disconnect')
    connection.runWhenConnected(
      currentAttempt.ignoreAfterEnd(requestDeviceIdentity),
      currentAttempt.ignoreAfterEnd(showConnectionFailure),
    )

    function requestDeviceIdentity() {
      const cancelRequestTimeout = currentAttempt.runAfter(IDENTITY_TIMEOUT_MS, showConnectionFailure)
      const data = JSON.stringify({ user_id: 'xxxx', timestamp: Math.floor(Date.now() / 1000), prod: true })
      plugin!.sendDataToCustomEndPoint(
        { path: 'bind_info', data },
        currentAttempt.ignoreAfterEnd(({ opt, returnData }) => {
          if (opt !== 'onSuccess' && opt !== 'onFailure') return
          cancelRequestTimeout()
          if (opt === 'onFailure') return showConnectionFailure()
          state.deviceBindData = parseBindData(returnData)
          doProvision()
        }),
      )
    }
  }

  function doProvision() {
    startWifiAttempt()
    const attempt = currentAttempt
    const credentials = { ssid: state.wifiName, password: state.wifiPassword }
    stopKeepAlive = keepAppRunning($staticUrl('/static/mp3/wus.mp3'))
    attempt.onEnd(stopKeepAlive)
    restartTimeout(JOIN_TIMEOUT_MS)

    handleJoined = attempt.ignoreAfterEnd(() => {
      attempt.end()
      state.stage = 'provisioning'
      state.provisionStep = 3
      void saveWifiCredentials(credentials)
      // Continues even if the user has left the page, because the device has joined the network and should belong to
      // them.
      setTimeout(onJoined, BINDING_DELAY_MS)
    })

    plugin!.provision(
      credentials,
      attempt.ignoreAfterEnd(({ opt }) => {
        log('log', 'pages/add-device', '配网事件', opt)
        if (opt === 'wifiConfigSent') state.provisionStep = 1
        if (opt === 'wifiConfigApplied') state.provisionStep = 2
        if (opt === 'deviceProvisioningSuccess') handleJoined()
        if (opt === 'createSessionFailed') showFailure(CONNECTION_LOST_TEXT, 'disconnect')
        if (JOIN_ERRORS.includes(opt)) askForPassword()
      }),
    )
  }
  let handleJoined = () => {}

  function askForPassword() {
    currentAttempt.end()
    Object.assign(state, { stage: 'retry', provisionStep: 0, wifiPassword: '' })
  }

  function quickRetryConfirm() {
    if (state.wifiPassword.length < MIN_PASSWORD_LENGTH)
      return showToast({ title: 'WiFi密码至少需要8位', duration: 2000 })
    startWifiAttempt()
    connection.runWhenConnected(
      currentAttempt.ignoreAfterEnd(doProvision),
      currentAttempt.ignoreAfterEnd(() => showFailure(CONNECTION_LOST_TEXT, 'disconnect')),
    )
  }

  // ---- While the app is in the background --------------------------------------------------------------------------

  function stopTimeoutInBackground() {
    isInBackground = true
    cancelTimeout()
    checkScope.end()
  }

  function continueAfterBackground() {
    isInBackground = false
    if (state.stage !== 'provisioning' || currentAttempt.isOver) return
    if (!state.deviceBindData?.deviceId) return restartTimeout(RESUMED_JOIN_TIMEOUT_MS)
    checkScope = currentAttempt.createChild()
    checkScope.runAfter(
      FIRST_CHECK_DELAY_MS,
      () => void checkIfDeviceJoined(state.deviceBindData!.deviceId, MAX_CHECKS),
    )
  }

  /**
   * Asks the backend whether the device has joined the network, because the plugin's event may have been lost while the
   * app was in the background.
   */
  async function checkIfDeviceJoined(deviceId: string, checksLeft: number) {
    const scope = checkScope
    const hasJoined = await hasDeviceJoinedNetwork(deviceId)
    if (scope.isOver) return
    if (hasJoined) handleJoined()
    else if (checksLeft > 1) scope.runAfter(CHECK_INTERVAL_MS, () => void checkIfDeviceJoined(deviceId, checksLeft - 1))
    else restartTimeout(RESUMED_JOIN_TIMEOUT_MS)
  }

  return { startProvision, quickRetryConfirm, stopTimeoutInBackground, continueAfterBackground }
}

/** Events after which the user must enter the password again, because it is usually wrong. */
const JOIN_ERRORS = [
  'wifiConfigFailed',
  'wifiConfigApplyFailed',
  'provisioningFailedFromDevice',
  'onProvisioningFailed',
]
