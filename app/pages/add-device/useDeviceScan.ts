import { computed, ref, shallowRef } from 'vue'
import { showToast } from '../../shell/overlays'
import type { ProvisionPlugin, ScannedDevice } from '../../shell/provisioning'
import type { CancellationScope } from './cancellation-scope'

/** Bluetooth names of our devices begin with this. Other devices nearby are ignored. */
const NAME_PREFIX = 'DV'
const MODEL_PATTERN = /^DV([A-Z0-9]{6}).$/

const SCAN_DURATION_MS = 10_000
const RESTART_DELAY_MS = 1000
const MAX_RESTARTS = 10
const RESUME_DELAY_MS = 800

/** Returns a key that identifies a device, because the scan reports each device many times. */
export const getDeviceKey = ({ address, name = '', serviceUuid = '' }: ScannedDevice) =>
  address || `${name}_${serviceUuid}`

/** Searches for new devices near the phone by Bluetooth. */
export function useDeviceScan(plugin: ProvisionPlugin | null, pageScope: CancellationScope) {
  const discovering = ref(false)
  /** Whether the search has ended. Then only the user can start it again. */
  const isDone = ref(false)
  /** All devices that were found, also those of other makers. The first one was found first. */
  const deviceList = shallowRef<ScannedDevice[]>([])
  /** Names of products by their model code. */
  const skuMap = shallowRef<Record<string, string>>({})
  const foundKeys = new Set<string>()
  let restartCount = 0
  let scanScope = pageScope.createChild()
  let cancelTimeout = () => {}
  let wasDiscovering = false

  function ignoreResultsOfRunningScan() {
    scanScope.end()
    scanScope = pageScope.createChild()
    discovering.value = false
  }

  function stopBLEScan() {
    ignoreResultsOfRunningScan()
    try {
      plugin?.stopScan()
    } catch {
      // `stopScan()` throws if no scan is running.
    }
  }

  function startBLEScan() {
    if (discovering.value || pageScope.isOver) return
    if (!plugin) return showToast({ title: '插件未初始化' })
    stopBLEScan()
    deviceList.value = []
    foundKeys.clear()
    discovering.value = true
    isDone.value = false
    restartScanTimeout()
    plugin.startScan(
      { prefix: NAME_PREFIX, transport: 'ble' },
      scanScope.ignoreAfterEnd(({ opt, device, msg }) => {
        if (opt === 'onDeviceFound' && device) addFoundDevice(device)
        if (opt !== 'onScanStartFailed' && opt !== 'onFailure') return
        ignoreResultsOfRunningScan()
        isDone.value = true
        if (opt === 'onScanStartFailed') showToast({ title: msg || '扫描启动失败', duration: 2000 })
      }),
    )
  }

  /**
   * Ends the scan after ten seconds. The time starts again when the first device is found, so that others can follow.
   * If no device was found, the scan is repeated.
   */
  function restartScanTimeout() {
    cancelTimeout()
    cancelTimeout = scanScope.runAfter(SCAN_DURATION_MS, () => {
      stopBLEScan()
      if (deviceList.value.length || restartCount >= MAX_RESTARTS) return void (isDone.value = true)
      restartCount++
      scanScope.runAfter(RESTART_DELAY_MS, startBLEScan)
    })
  }

  function addFoundDevice(device: ScannedDevice) {
    if (foundKeys.has(getDeviceKey(device))) return
    foundKeys.add(getDeviceKey(device))
    deviceList.value = [...deviceList.value, device]
    if (deviceList.value.length === 1) restartScanTimeout()
  }

  /** Starts a new search, because the user has asked for it. */
  function searchDevice() {
    stopBLEScan()
    restartCount = 0
    startBLEScan()
  }

  const filteredDeviceList = computed(() => deviceList.value.filter(({ name }) => name?.startsWith(NAME_PREFIX)))

  function getDisplayName(device: ScannedDevice | null) {
    const model = MODEL_PATTERN.exec(device?.name ?? '')?.[1]
    return (model && skuMap.value[model]) || device?.name || '未知设备'
  }

  /** Returns a number that distinguishes devices with the same name, or 0 if no other device has this name. */
  function getDeviceNumber(device: ScannedDevice) {
    const devicesWithSameName = filteredDeviceList.value.filter(
      (other) => getDisplayName(other) === getDisplayName(device),
    )
    return devicesWithSameName.length > 1 ? devicesWithSameName.indexOf(device) + 1 : 0
  }

  /** Stops the timeout while the app is in the background, because the phone may pause the scan there. */
  function stopScanTimeout() {
    wasDiscovering = discovering.value
    cancelTimeout()
  }
  /** Continues the search if it was running when the app went to the background. */
  function resumeScan() {
    if (!wasDiscovering) return
    wasDiscovering = false
    if (discovering.value) restartScanTimeout()
    else pageScope.runAfter(RESUME_DELAY_MS, startBLEScan)
  }

  return {
    discovering,
    isDone,
    deviceList,
    filteredDeviceList,
    skuMap,
    startBLEScan,
    stopBLEScan,
    searchDevice,
    getDisplayName,
    getDeviceNumber,
    stopScanTimeout,
    resumeScan,
  }
}
export type DeviceScan = ReturnType<typeof useDeviceScan>
