import { hasDeviceJoinedNetwork, parseBindData, saveWifiCredentials } from '../../data/devices/new-device'
import { $staticUrl } from '../../services/environment'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { keepAppRunningInBackground, type ProvisionPlugin } from '../../shell/provisioning'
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
 * Sends the name and password of a Wi-Fi network to a device and waits until it has joined. Then calls `onWifiJoined`
 * once. It is also called if the device joins after the timeout, unless the user has continued with something else.
 */
export function useWifiSetup(
  plugin: ProvisionPlugin | null,
  pairing: Pairing,
  connection: BluetoothConnection,
  onWifiJoined: () => void,
) {
  const { state } = pairing
  /** Ends the timers and callbacks of an attempt to join a network when the next attempt starts. */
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
  function restartJoinTimeout(milliseconds: number) {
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

  /** Asks the device for its id, and then lets it join the selected Wi-Fi network. */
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

  /** Sends the name and password of the Wi-Fi network to the device and waits until it has joined. */
  function doProvision() {
    startWifiAttempt()
    const attempt = currentAttempt
    const credentials = { ssid: state.wifiName, password: state.wifiPassword }
    stopKeepAlive = keepAppRunningInBackground($staticUrl('/static/mp3/wus.mp3'))
    attempt.runOnEnd(stopKeepAlive)
    restartJoinTimeout(JOIN_TIMEOUT_MS)

    handleJoined = attempt.ignoreAfterEnd(() => {
      attempt.end()
      state.stage = 'provisioning'
      state.provisionStep = 3
      void saveWifiCredentials(credentials)
      // Adds the device to the account even if the user has left the page, because it has already joined the network.
      setTimeout(onWifiJoined, BINDING_DELAY_MS)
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

  /** Tries to join the same network again with the password that the user has corrected. */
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

  /** Stops the timeout while the app is in the background, because the phone may pause the app there. */
  function stopJoinTimeout() {
    isInBackground = true
    cancelTimeout()
    checkScope.end()
  }

  /** Continues to wait for the device after the app was in the background. */
  function resumeWifiSetup() {
    isInBackground = false
    if (state.stage !== 'provisioning' || currentAttempt.isOver) return
    if (!state.deviceBindData?.deviceId) return restartJoinTimeout(RESUMED_JOIN_TIMEOUT_MS)
    checkScope = currentAttempt.createChild()
    checkScope.runAfter(
      FIRST_CHECK_DELAY_MS,
      () => void checkIfDeviceJoinedWifi(state.deviceBindData!.deviceId, MAX_CHECKS),
    )
  }

  /**
   * Asks the backend whether the device has joined the network, because the plugin's event may have been lost while the
   * app was in the background.
   */
  async function checkIfDeviceJoinedWifi(deviceId: string, checksLeft: number) {
    const scope = checkScope
    const hasJoined = await hasDeviceJoinedNetwork(deviceId)
    if (scope.isOver) return
    if (hasJoined) handleJoined()
    else if (checksLeft > 1)
      scope.runAfter(CHECK_INTERVAL_MS, () => void checkIfDeviceJoinedWifi(deviceId, checksLeft - 1))
    else restartJoinTimeout(RESUMED_JOIN_TIMEOUT_MS)
  }

  return { startProvision, quickRetryConfirm, stopJoinTimeout, resumeWifiSetup }
}

/** Events after which the user must enter the password again, because it is usually wrong. */
const JOIN_ERRORS = [
  'wifiConfigFailed',
  'wifiConfigApplyFailed',
  'provisioningFailedFromDevice',
  'onProvisioningFailed',
]
