import { settings } from '../../settings'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { CONNECTION_EVENT, type ProvisionPlugin } from '../../shell/provisioning'
import type { CancellationScope } from './cancellation-scope'
import type { Pairing } from './usePairing'

const TIMEOUT_MS = 30_000
/** Delay before the list of Wi-Fi networks opens, so that the user can see that the last step is completed. */
export const LIST_DELAY_MS = 400

/** Connects the phone to a new device by Bluetooth and lets the device search for Wi-Fi networks. */
export function useBluetoothConnection(plugin: ProvisionPlugin | null, pageScope: CancellationScope, pairing: Pairing) {
  const { state } = pairing
  let isConnected = false
  /**
   * Receives the result of the connection that is being opened. It is null at other times, and events are ignored then.
   */
  let onConnectionResult: ((hasConnected: boolean) => void) | null = null

  plugin?.onSetCallback(
    pageScope.ignoreAfterEnd(({ opt, eventType }) => {
      if (opt !== 'onEvent') return
      log('log', 'pages/add-device', '蓝牙连接事件', eventType)
      if (eventType === CONNECTION_EVENT.LOST) isConnected = false
      if (eventType !== CONNECTION_EVENT.OPEN && eventType !== CONNECTION_EVENT.FAILED) return
      const callback = onConnectionResult
      onConnectionResult = null
      callback?.(eventType === CONNECTION_EVENT.OPEN)
    }),
  )

  function disconnect() {
    isConnected = false
    onConnectionResult = null
    try {
      plugin?.disconnectDevice?.()
    } catch {
      // `disconnectDevice()` throws if there is no connection.
    }
  }

  function openConnection(onConnected: () => void, onFailure: (reason: string) => void) {
    const { address, capabilities = [] } = state.selectedDevice!
    if (!address) return onFailure('设备地址无效')
    const cancelTimeout = pairing.scope.runAfter(TIMEOUT_MS, () => {
      disconnect()
      onFailure('连接超时，请重试')
    })
    onConnectionResult = pairing.scope.ignoreAfterEnd((succeeded) => {
      cancelTimeout()
      isConnected = succeeded
      if (succeeded) onConnected()
      else onFailure('设备连接失败')
    })
    const isThreadDevice = capabilities.some(
      (capability) => capability === 'thread_scan' || capability === 'thread_prov',
    )
    const isFound = plugin!.connectBLEDevice({
      address,
      security: 1,
      pop: settings.proofOfPossession,
      userName: isThreadDevice ? 'threadprov' : 'wifiprov',
    })
    if (isFound !== false) return
    cancelTimeout()
    onConnectionResult = null
    onFailure('设备不在扫描列表中，请重新搜索')
  }

  function connectToDevice() {
    state.stage = 'connecting'
    state.connectingStep = 1
    openConnection(
      () => scanWifiList(),
      (reason) => {
        pairing.deselectDevice()
        showToast({ title: reason, duration: 2500 })
      },
    )
  }

  /** Called when the device has found Wi-Fi networks. */
  let onNetworksFound = () => {}
  let scanScope = pairing.scope.createChild()

  /** Lets the device search for Wi-Fi networks. Connects to the device first if necessary. */
  function scanWifiList() {
    scanScope.end()
    scanScope = pairing.scope.createChild()
    state.isScanningWifi = true
    state.wifiList = []
    const isConnecting = state.stage === 'connecting'
    if (isConnecting) state.connectingStep = 2

    function finishWifiScan(errorMessage: string) {
      cancelTimeout()
      state.isScanningWifi = false
      state.wifiErrorMessage = errorMessage
      if (errorMessage) showToast({ title: errorMessage, duration: 2500 })
      if (!isConnecting || state.stage !== 'connecting') return
      if (errorMessage) state.stage = 'networks'
      else pairing.scope.runAfter(LIST_DELAY_MS, () => (state.stage = 'networks'))
    }
    const cancelTimeout = scanScope.runAfter(TIMEOUT_MS, () => finishWifiScan('扫描超时，请点击重新扫描'))
    const requestNetworks = () =>
      plugin!.scanNetworks(
        scanScope.ignoreAfterEnd(({ opt, wifiList = [] }) => {
          if (opt === 'onWiFiScanFailed') finishWifiScan('WiFi扫描失败')
          if (opt !== 'onWifiListReceived') return
          state.wifiList = wifiList
          state.connectingStep = 3
          finishWifiScan(wifiList.length ? '' : '未发现WiFi网络')
          onNetworksFound()
        }),
      )
    runWhenConnected(scanScope.ignoreAfterEnd(requestNetworks), scanScope.ignoreAfterEnd(finishWifiScan))
  }

  /**
   * Runs a task that needs the Bluetooth connection. Connects again first if the connection was closed, for example
   * because the app was in the background.
   */
  function runWhenConnected(task: () => void, onFailure: (reason: string) => void) {
    if (isConnected) task()
    else openConnection(task, onFailure)
  }

  return {
    connectToDevice,
    scanWifiList,
    runWhenConnected,
    disconnect,
    setNetworksListener: (onFound: () => void) => void (onNetworksFound = onFound),
  }
}
export type BluetoothConnection = ReturnType<typeof useBluetoothConnection>
